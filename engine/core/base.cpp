#include "engine/core/base.h"

#include <algorithm>
#include <new>
#include <utility>

#include "base/text.h"
#include "engine/core/member_visitor.h"
#include "engine/core/name_finder.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "platform/identifier.h"

namespace QV {

bool Search::Matches(const CBase& object) const {
  if (OnlyMarked && !object.Marked) return false;
  const ClassInfo& info = object.GetClassInfo();
  if (Class && !(KindOf ? info.IsKindOf(*Class) : info.id == Class->id)) return false;
  return !Name || Compare(object.Name, *Name);
}

CBase::CBase() : KestID(QueryUniqueID()) {}

CBase::CBase(const CBase& other) : Name(other.Name), KestID(QueryUniqueID()) {}

CBase& CBase::operator=(const CBase& other) {
  Name = other.Name;
  return *this;
}

CBase::~CBase() {
  if (anchor) {
    if (const auto watching = std::move(anchor->listeners)) {  // whoever is told may want to be removed
      for (CBaseListener* listener : *watching) listener->OnDestroyed(this);
    }
    anchor->object = nullptr;
    anchor->Release();
  }
  ReleaseUniqueID(KestID);
}

void Anchor::Free() {
  delete this;
}

// Deleting an object lets go of what hangs below it, which may go too, and so on. They queue up here, so that
// a chain of any length needs no deeper stack.
void CBase::Destroy(CBase* object) {
  static thread_local constinit CBase* waiting = nullptr;
  static thread_local constinit bool deleting = false;
  object->nextToGo = std::exchange(waiting, object);
  if (std::exchange(deleting, true)) return;
  while (waiting) delete std::exchange(waiting, waiting->nextToGo);
  deleting = false;
}

void CBase::AddListener(CBaseListener* listener) {
  auto& listeners = GetAnchor().listeners;
  if (!listeners) listeners = std::make_unique<std::vector<CBaseListener*>>();
  listeners->push_back(listener);
}

void CBase::RemoveListener(CBaseListener* listener) {
  if (anchor && anchor->listeners) std::erase(*anchor->listeners, listener);
}

void CBase::Transfer(Record& record) {
  record.Level(Info);
  CBase::TransferFields(record);
}

void CBase::TransferFields(Record& record) {
  record.Identity(*this);
  record.Text(Name);
}

void CBase::OpenGroup(CMemberVisitor& visitor, const ClassInfo& info) {
  visitor.Open(NarrowToWideString(info.name) + u" Member");
}

void CBase::DescribeMembers(CMemberVisitor& visitor) {
  OpenGroup(visitor, Info);
  CBase::DescribeFields(visitor);
  visitor.Close();
}

void CBase::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Modified", &Modified);
  visitor.Member(u"Marked", &Marked);
  visitor.Member(u"Name", &Name);
  visitor.TextMember(u"References", NumberToWideString(references));
  visitor.TextMember(u"KestID", NumberToWideString(KestID));
}

CBase* CBase::FindByName(const Search& search) {
  Walk walk(this);
  while (CBase* object = walk.Next()) {
    if (search.Matches(*object)) return object;
  }
  return nullptr;
}

void CBase::FindAllByName(std::vector<CBase*>& found, const Search& search) {
  Walk walk(this);
  while (CBase* object = walk.Next()) {
    if (search.Matches(*object)) found.push_back(object);
  }
}

bool CBase::MarkIfInIdSet(const std::set<ObjectID>& identifiers) {
  class Merger final : public Parts {
   public:
    bool anyMarked = false;

   protected:
    void Strong(CStrongLink& part, unsigned rules) override {
      if (part && !(rules & Unmerged)) anyMarked |= part.Object()->Marked;
    }
  };

  Walk walk(this);
  for (Walk::Event event = walk.NextEvent(); event.object; event = walk.NextEvent()) {
    if (!event.done) {
      event.object->Marked = identifiers.contains(event.object->KestID);
      continue;
    }
    Merger parts;
    event.object->ForEachPart(parts);
    event.object->Marked |= parts.anyMarked;
  }
  return Marked;
}

bool CBase::HasBelow(const CBase* object) {
  Walk walk(this);
  while (const CBase* met = walk.Next()) {
    if (met == object) return true;
  }
  return false;
}

// What never was a part lies below nothing, so a scene that grows at its top isn't searched each time. A
// short look is still worth it, for links that were written into members.
Result CBase::Admit(CBase* part) try {
  constexpr size_t shortLook = 64;
  Walk walk(part);
  for (size_t left = isPart ? SIZE_MAX : shortLook; left > 0; --left) {
    const CBase* met = walk.Next();
    if (met == this) return QV_E_INVALIDARG;
    if (!met) break;
  }
  if (part) part->isPart = true;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

void CBase::ClearMarked() {
  Walk walk(this);
  while (CBase* object = walk.Next()) object->Marked = false;
}

void CBase::EnumerateSubObjects(CSubObjectVisitor& visitor) {
  PartEnumerator enumerator(visitor);
  ForEachPart(enumerator);
}

bool CBase::HasContent() {
  class Finder final : public Parts {
   public:
    bool found = false;

   protected:
    void Strong(CStrongLink& part, unsigned) override { found |= static_cast<bool>(part); }
  } finder;
  ForEachPart(finder);
  return finder.found;
}

Result CBase::ResolveNames(CBase* root) try {
  if (!root) return QV_E_INVALIDARG;
  // The names are looked up below the root, which may be part of the same walk: that one has to end first.
  std::vector<CBase*> objects;
  {
    Walk walk(Walk::Resolved);
    walk.Start(this);
    while (CBase* object = walk.Next()) objects.push_back(object);
  }
  NameFinder finder(*root);
  for (CBase* object : objects) {
    if (const Result result = object->ResolveOwnNames(finder); result.Failed()) return result;
  }
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

uint32_t CBase::GetSaveSize() {
  return static_cast<uint32_t>(std::min<uint64_t>(Record::Measure(*this).stored, UINT32_MAX));
}

uint64_t CBase::GetObjectSize() {
  return OwnSize() + Record::Measure(*this).arrays;
}

}  // namespace QV
