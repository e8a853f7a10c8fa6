/*
 * Builds what the deform tests work on: a plain strip mesh, a random mesh with bones, weights and
 * morphs, and a lattice around a flat mesh. Character draws from one generator with the standard's
 * fixed default seed, so a test sees the same numbers on each run, and the order of the draws is
 * part of the result. Its skin starts in the bind pose; MoveBones takes it out of that.
 */
#pragma once

#include <random>
#include <vector>

#include "engine/controls/deform/bone_skin_control.h"
#include "engine/controls/deform/ffd_control.h"
#include "engine/controls/deform/morph_control.h"
#include "engine/core/spatial/node.h"
#include "engine/core/spatial/tri_mesh.h"

namespace QV::Testing {

using Points = std::vector<CVector3<float>>;

// A strip of triangles with a normal for each position.
inline CPointer<CTriMesh> MakeMesh(const Points& positions) {
  const auto data = MakeObject<CTriMeshData>();
  static_cast<void>(data->XYZ.Set(positions.size(), positions.data()));
  static_cast<void>(data->Normal.Set(positions.size()));
  if (positions.size() > 2) static_cast<void>(data->SetTriangleQuantity(positions.size() - 2));
  // Triangle t has the vertices t, t + 1 and t + 2: corner 5 is 5 / 3 + 5 % 3 = 3. Fewer than
  // three positions give no triangle.
  for (uint32_t corner = 0; corner < data->XYZTriIndex.size(); ++corner)
    data->XYZTriIndex[corner] = data->NormalTriIndex[corner] = corner / 3 + corner % 3;
  static_cast<void>(data->ComputeVertexNormals());
  data->UpdateBound();
  const auto mesh = MakeObject<CTriMesh>();
  static_cast<void>(mesh->SetSingleGeometryData(data));
  return mesh;
}

// A mesh of random vertices and its bones, all below one root and in the pose in which they were bound. Each
// vertex has from `fewest` to `most` weights, which add up to about 1.
class Character {
  // Stays the first member, because Mesh is built from random points while the members are
  // initialized.
  std::mt19937 random;

 public:
  CPointer<CNode> Root = MakeObject<CNode>();
  CPointer<CTriMesh> Mesh;
  CPointer<CBoneSkinControl> Skin = MakeObject<CBoneSkinControl>();

  Character(size_t vertices, size_t bones, size_t fewest, size_t most, size_t morphs = 0)
      : Mesh(MakeMesh(AnyPoints(vertices))) {
    // The mesh needs its pose before AddBone, which records it as the skin pose.
    Mesh->WorldMatrix = AnyPose();
    static_cast<void>(Root->AddChild(Mesh));
    while (morphs-- > 0) AddMorph(vertices);
    // Weights pick a bone by a remainder of the bone count, so the bones have to exist first, at
    // least one and at most 256, as a bone's number is stored in a byte.
    for (size_t i = 0; i < bones; ++i) AddBone();
    Skin->SkinWeightSet.emplace_back();
    while (vertices-- > 0) AddWeights(fewest + random() % (most - fewest + 1));
    Skin->PrepareSkin();
    static_cast<void>(Mesh->AddControl(Skin));
  }

  CMatrix4 AnyPose() {
    const Points some = AnyPoints(2);
    CRts pose;
    // Turns by up to 3 radians either way and shifts by up to 1 along each axis, without scaling.
    pose.Rotate = CQuaternion::MakeRotationAxis(some[0], Any() * 3);
    pose.Translate = some[1];
    return RtsToMatrix(pose);
  }

  void MoveBones() {
    for (CSpatial* bone : Skin->ReferenceBone) bone->WorldMatrix = AnyPose();
  }

  void AddMorph(size_t vertices) {
    const auto morph = MakeObject<CMorphControl>();
    morph->MorphOffset = AnyPoints(vertices);
    morph->WeightTime = {0, 1000};
    // A weight of 0.1 at time 0, so that the morph has an effect in the first frame as well.
    morph->WeightData = {0.1f, 1};
    static_cast<void>(Mesh->AddControl(morph));
  }

 private:
  float Any() { return std::uniform_real_distribution<float>(-1, 1)(random); }
  Points AnyPoints(size_t count) {
    Points points(count);
    // Braces evaluate the three draws from left to right, as a call's arguments need not be.
    for (CVector3<float>& point : points) point = {Any(), Any(), Any()};
    return points;
  }

  void AddBone() {
    const auto bone = MakeObject<CNode>();
    bone->WorldMatrix = AnyPose();
    static_cast<void>(Root->AddChild(bone));
    Skin->ReferenceBone.emplace_back(bone);
    Skin->BonePose.push_back(bone->WorldMatrix);
    // Storing both current world matrices makes this the bind pose, in which the skin leaves the
    // mesh where its own matrix puts it.
    Skin->SkinPose.push_back(Mesh->WorldMatrix);
  }

  void AddWeights(size_t count) {
    SkinWeights& set = Skin->SkinWeightSet[0];
    set.AddVertex();
    for (float left = 1; count > 0; --count) {
      // Each weight takes between 1/4 and 3/4 of what is left and the last one takes the
      // remainder, so they add up to 1 but for rounding. A bone may come up twice for a vertex.
      const float weight = count == 1 ? left : left * (Any() + 2) / 4;
      set.Add(weight, static_cast<uint8_t>(random() % Skin->ReferenceBone.size()));
      left -= weight;
    }
  }
};

// Binds a flat mesh to a lattice around the square from -1 to 1, whose points are its corners.
inline CPointer<CFFDControl> BindToLattice(CTriMesh& mesh, CFFDData& lattice) {
  lattice.Bounding.SetFromMinMax({-1, 0, -1}, {1, 0, 1});
  // Points are in units of the box, from 0 to 1. Their order has to match that of the weights
  // below.
  lattice.CurrentPoints = lattice.StoredPoints = {{0, 0, 0}, {1, 0, 0}, {0, 0, 1}, {1, 0, 1}};
  const auto control = MakeObject<CFFDControl>();
  control->FFDData = &lattice;
  for (const CVector3<float>& position : mesh.GeometryDataList[0]->XYZ) {
    const float u = (position.x + 1) / 2, v = (position.z + 1) / 2;
    // At x = 0.5, z = 0 this gives u = 0.75, v = 0.5 and the weights 0.125, 0.375, 0.125, 0.375.
    // The points at u = 1 have 0.75 between them, which leads back to x = -1 + 2 * 0.75 = 0.5.
    control->VertexWeight.AddVertex({(1 - u) * (1 - v), u * (1 - v), (1 - u) * v, u * v});
  }
  // The mesh takes the lattice on as a control, ahead of the one that reads it, so a caller may
  // pass a lattice that it doesn't hold itself.
  static_cast<void>(mesh.AddControl(&lattice));
  static_cast<void>(mesh.AddControl(control));
  return control;
}

}  // namespace QV::Testing
