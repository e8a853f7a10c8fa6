/*
 * Moves the collision bodies of a tree to and from a model and applies a matrix to them. The same
 * methods serve both directions, and record.Reading() tells whether the list is being filled or
 * walked. The main section creates the objects. The supplemental one only adds values to objects
 * already there, matched by their order in the list, so it has to come later.
 */
#include "engine/trees/runtime/model/collision_info.h"

#include "engine/trees/runtime/model/errors.h"

namespace Sylvrane {

// m_eType must be set before this runs, since the type isn't among the values: it decides whether
// one, two or three dimensions follow the position.
void SSylCollisionObject::Transfer(CTreeRecord& record) {
  record.Plain(m_cPosition);
  record.Plain(m_cDimensions.x);
  if (m_eType != Sphere) record.Plain(m_cDimensions.y);
  if (m_eType == Box) record.Plain(m_cDimensions.z);
}

bool SSylCollisionObject::TransferSupplement(CTreeRecord& record) {
  static constexpr SSylSection SUPPLEMENT{73002, 73003, SylEnd::Anywhere, nullptr};
  return record.Section(SUPPLEMENT, [&] {
    for (int32_t n = 0; n < 3; ++n) record.Value(73004 + n, m_afSupplemental[n]);
  });
}

void SSylCollisionInfo::Transfer(CTreeRecord& record) {
  using enum SSylCollisionObject::EType;
  // The token itself carries the type: 12002 is a sphere, 12003 a cylinder, 12004 a box.
  static constexpr int32_t FIRST_TYPE = 12002;
  if (!record.Reading()) {
    for (SSylCollisionObject& sObject : m_vObjects) record.Value(FIRST_TYPE + sObject.m_eType, sObject);
    return;
  }
  for (const auto eType : {Sphere, Cylinder, Box}) {
    SSylCollisionObject sObject;
    sObject.m_eType = eType;
    if (record.Value(FIRST_TYPE + eType, sObject)) m_vObjects.push_back(sObject);
  }
}

void SSylCollisionInfo::Transform(const SylMatrix& cMatrix) {
  const auto& m = cMatrix.m;
  for (auto& [eType, cPosition, cDimensions, afSupplemental] : m_vObjects) {
    const bool bBox = eType == SSylCollisionObject::Box;
    cPosition = cPosition * cMatrix;
    // Elements 0, 5 and 10 are the diagonal. With 2, 3 and 4 there, a box of 1, 1, 1 becomes 2, 3,
    // 4, while a cylinder of radius 1 and height 5 becomes 2 and 10.
    cDimensions = {cDimensions.x * m[0], cDimensions.y * m[bBox ? 5 : 0], cDimensions.z * m[bBox ? 10 : 0]};
  }
}

bool SSylCollisionInfo::TransferSupplement(CTreeRecord& record) {
  static constexpr SSylSection OBJECTS{73000, 73001, SylEnd::Anywhere,
                                       "malformed supplemental collision object info"};
  // Kept outside the body, which runs once for each object when reading, so that the count lasts
  // from one run to the next.
  size_t nNext = 0;
  return record.Section(OBJECTS, [&] {
    if (!record.Reading()) {
      for (SSylCollisionObject& sObject : m_vObjects) sObject.TransferSupplement(record);
      return;
    }
    if (nNext == m_vObjects.size()) {
      throw SylFileError("too many collision objects specified in supplemental info");
    }
    m_vObjects[nNext++].TransferSupplement(record);
  });
}

}  // namespace Sylvrane
