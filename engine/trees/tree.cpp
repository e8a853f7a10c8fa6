#include "engine/trees/tree.h"

#include "engine/core/loader.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

CTree::CTree(const CTree& other) : Stored(other) {
  CopyFields(other);
  model.Choose(Seed, Size, SizeVariance);
}

CTree& CTree::operator=(const CTree& other) {
  if (this == &other) return *this;
  Stored::operator=(other);
  CopyFields(other);
  model.Drop();  // it grows again as the other one did
  return *this;
}

void CTree::CopyFields(const CTree& other) {
  Seed = other.Seed;
  Size = other.Size;
  SizeVariance = other.SizeVariance;
  SubObjects = other.SubObjects;
  model = other.model;
  prepared = other.prepared;
  SaveSize = other.SaveSize;
}

void CTree::TransferFields(Record& record) {
  record.Array(record.Reading() ? model.Bytes : prepared);
  record.Value(Seed);
  record.Value(Size);
  record.Value(SizeVariance);
  for (CPointer<CBase>& object : SubObjects) record.Link(object, record.Since(2, 1));
}

void CTree::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  for (CPointer<CBase>& object : SubObjects) parts.Own(object, Parts::SharedByCopy | Parts::Unresolved);
}

void CTree::DescribeFields(CMemberVisitor& visitor) {
  static_cast<void>(Grow());
  visitor.Member(u"Seed", &Seed);
  visitor.Member(u"Size", &Size);
  visitor.Member(u"SizeVariance", &SizeVariance);
  visitor.Member(u"Box", &model.Box());
  visitor.Member(u"SaveSize", &SaveSize);
}

Result CTree::PostLoad(const CLoadContext& context) {
  model.Choose(Seed, Size, SizeVariance);
  return model.Load(context.Allowance());
}

Result CTree::PrepareSave(CProgress*) {
  // Without a model it saves an empty one, which has the seed and the size that a load would give it.
  TreeModel empty;
  empty.Choose(Seed, Size, SizeVariance);
  const Result result = (model.Bytes.empty() ? empty : model).Save(prepared);
  SaveSize = static_cast<uint32_t>(prepared.size());
  return result;
}

Sylvrane::CSylvraneRT* CTree::GetRuntimeTree() {
  static_cast<void>(Grow());
  return model.Runtime();
}

const std::vector<CVector3<float>>& CTree::GetBox() {
  static_cast<void>(Grow());
  return model.Box();
}

}  // namespace QV
