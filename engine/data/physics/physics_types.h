#pragma once

#include <array>
#include <cstdint>

// The choices that physics settings offer, each with its names for the inspector.
namespace QV {

enum class EPhysicsObjectType : int32_t { OT_Rigid, OT_Soft };
inline constexpr std::array PHYSICS_OBJECT_NAMES{u"OT_Rigid", u"OT_Soft"};

enum class ERigidBodyState : int32_t { RT_Dynamic, RT_Static, RT_Kinematic, RT_Frozen };
inline constexpr std::array RIGID_STATE_NAMES{u"RT_Dynamic", u"RT_Static", u"RT_Kinematic", u"RT_Frozen"};

enum class EPhysicsShapeType : int32_t {
  ST_Box,
  ST_Cylinder,
  ST_Sphere,
  ST_Capsule,
  ST_Cone,
  ST_ConvexHull,
  ST_BoundingMesh,
  ST_Compound,
  ST_HeightMap,
  ST_ObjectMesh,
  ST_Plane
};
inline constexpr std::array PHYSICS_SHAPE_NAMES{
    u"ST_Box",          u"ST_Cylinder", u"ST_Sphere",    u"ST_Capsule",    u"ST_Cone", u"ST_ConvexHull",
    u"ST_BoundingMesh", u"ST_Compound", u"ST_HeightMap", u"ST_ObjectMesh", u"ST_Plane"};

enum class EPhysicsAxisType : int32_t { AT_X, AT_Y, AT_Z, AT_NX, AT_NY, AT_NZ, TotalAxis };
inline constexpr std::array PHYSICS_AXIS_NAMES{u"AT_X",  u"AT_Y",  u"AT_Z",     u"AT_NX",
                                               u"AT_NY", u"AT_NZ", u"TotalAxis"};

enum class ERigidConstraintType : int32_t {
  RCT_None,
  RCT_PointPoint,
  RCT_Hinge,
  RCT_Slider,
  RCT_Generic,
  RCT_Spring,
  RCT_ConeTwist,
  RCT_Rope
};
inline constexpr std::array CONSTRAINT_TYPE_NAMES{u"RCT_None",      u"RCT_PointPoint", u"RCT_Hinge",
                                                  u"RCT_Slider",    u"RCT_Generic",    u"RCT_Spring",
                                                  u"RCT_ConeTwist", u"RCT_Rope"};

enum class ERigidConstraintLimitType : int32_t { RCLT_INVALID, RCLT_LIMITED, RCLT_LOCKED, RCLT_FREE };
inline constexpr std::array LIMIT_TYPE_NAMES{u"RCLT_INVALID", u"RCLT_LIMITED", u"RCLT_LOCKED", u"RCLT_FREE"};

}  // namespace QV
