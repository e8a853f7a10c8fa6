#include <algorithm>
#include <new>
#include <set>
#include <utility>

#include "engine/core/parts.h"

namespace QV {
namespace {

CBase* FindCopy(const PointerMap& map, const CBase* object) {
  const auto entry = map.find(object);
  return entry == map.end() ? nullptr : entry->second;
}

// A copy still shares everything with its source: this takes away what it must not have.
class Separator final : public Parts {
 protected:
  void Strong(CStrongLink& part, unsigned rules) override {
    if (!(rules & SharedByCopy)) part.Set(nullptr);
  }
  void Back(CWeakLink& owner) override { owner.Set(nullptr); }
  bool Empties(unsigned rules) const override { return !(rules & SharedByCopy); }
};

// Shows the parts of which a clone has copies of its own.
template <typename Visit>
void ForEachClonedPart(CBase& object, Visit visit) {
  class Visitor final : public Parts {
   public:
    explicit Visitor(Visit& visit) : visit(visit) {}

   protected:
    void Strong(CStrongLink& part, unsigned rules) override {
      if (part && !(rules & SharedByClone)) visit(part);
    }

   private:
    Visit& visit;
  } visitor(visit);
  object.ForEachPart(visitor);
}

class OwnerRemapper final : public Parts {
 public:
  explicit OwnerRemapper(const PointerMap& map) : map(map) {}

  size_t lost = 0;  // owners that have no copy

 protected:
  void Strong(CStrongLink&, unsigned) override {}
  void Back(CWeakLink& owner) override {
    CBase* copy = FindCopy(map, owner.Object());
    lost += owner.Object() && !copy;
    owner.Set(copy);
  }

 private:
  const PointerMap& map;
};

class PartLister final : public Parts {
 public:
  static ReleaseList List(CBase& object) {
    PartLister lister;
    object.ForEachPart(lister);
    return std::move(lister.list);
  }

 protected:
  void Strong(CStrongLink& part, unsigned) override {
    if (part) list.push_back(part);
  }

 private:
  ReleaseList list;
};

// An assignment leaves its target with parts that still name the source as their owner. For a clone of the
// target, its copy takes the source's place.
class StandInFinder final : public Parts {
 public:
  StandInFinder(const CBase& holder, CBase* copy, const PointerMap& map, PointerMap& standIns)
      : holder(holder), copy(copy), map(map), standIns(standIns) {}

 protected:
  void Strong(CStrongLink&, unsigned) override {}
  void Back(CWeakLink& owner) override {
    const CBase* former = owner.Object();
    if (former && !map.contains(former) && former->GetClassInfo().id == holder.GetClassInfo().id)
      standIns.emplace(former, copy);
  }

 private:
  const CBase& holder;
  CBase* copy;
  const PointerMap& map;
  PointerMap& standIns;
};

// Lists of owners are left out: those enter themselves.
class OwnerLister final : public Parts {
 public:
  static std::vector<CWeakLink*> List(CBase& object) {
    OwnerLister lister;
    object.ForEachPart(lister);
    return std::move(lister.list);
  }

 protected:
  void Strong(CStrongLink&, unsigned) override {}
  void Back(CWeakLink& owner) override { list.push_back(&owner); }
  void BackInList(CWeakLink&) override {}

 private:
  std::vector<CWeakLink*> list;
};

// Fills the copy's empty links to owners from a map. Answers whether it found any.
bool GiveOwners(CBase& source, CBase& copy, const PointerMap& map) {
  const std::vector<CWeakLink*> owners = OwnerLister::List(source), links = OwnerLister::List(copy);
  bool gained = false;
  for (size_t i = 0; i < std::min(owners.size(), links.size()); ++i) {
    if (*links[i]) continue;
    links[i]->Set(FindCopy(map, owners[i]->Object()));
    gained |= static_cast<bool>(*links[i]);
  }
  return gained;
}

// For parts whose copies an earlier call has made, when their owners had none yet. What hangs below such a
// part may have the same owner, as a channel has its list's target.
void GiveOwnersToCopies(std::vector<CBase*> sources, const PointerMap& map) {
  while (!sources.empty()) {
    CBase& source = *sources.back();
    sources.pop_back();
    CBase* copy = FindCopy(map, &source);
    if (!copy || !GiveOwners(source, *copy, map)) continue;
    for (const CStrongLink& part : PartLister::List(source)) sources.push_back(part.Object());
  }
}

class OwnerRemover final : public Parts {
 public:
  explicit OwnerRemover(const CBase& former) : former(former) {}

 protected:
  void Strong(CStrongLink&, unsigned) override {}
  void Back(CWeakLink& owner) override {
    if (owner.Object() == &former) owner.Set(nullptr);
  }

 private:
  const CBase& former;
};

}  // namespace

CPointer<CBase> CBase::DuplicateWhole() const {
  const WholeObjects scope;
  return Duplicate();
}

Result CBase::CreateCopy(CPointer<CBase>& copy) const try {
  CPointer<CBase> made = DuplicateWhole();
  if (!made) return QV_E_INVALIDARG;
  Separator separator;
  made->ForEachPart(separator);
  copy = std::move(made);
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CBase::CloneWithMap(CPointer<CBase>& copy, PointerMap& map) const {
  if (CBase* known = FindCopy(map, this)) {
    copy = known;
    return QV_S_FALSE;
  }
  CopyList made;
  Result result = QV_S_OK;
  try {
    result = CloneTree(map, made);
  } catch (const std::bad_alloc&) {
    result = QV_E_OUTOFMEMORY;
  }
  if (result.Ok()) copy = made.front().second;
  else
    for (const auto& [source, unused] : made) map.erase(source);
  return result;
}

// First a copy of everything below, then the links between them: no recursion, however deep it goes.
Result CBase::CloneTree(PointerMap& map, CopyList& made) const {
  std::vector<const CBase*> missing{this};
  std::set<CBase*> known;
  while (!missing.empty()) {
    const CBase* source = missing.back();
    missing.pop_back();
    if (map.contains(source)) continue;
    CPointer<CBase> copy = source->DuplicateWhole();
    if (!copy) return QV_E_INVALIDARG;
    made.emplace_back(source, copy);
    map.emplace(source, copy);
    ForEachClonedPart(*copy, [&](CStrongLink& part) {
      if (map.contains(part.Object())) known.insert(part.Object());
      else missing.push_back(part.Object());
    });
  }
  OwnerRemapper owners(map);
  for (auto& [source, copy] : made) {
    ForEachClonedPart(*copy, [&](CStrongLink& part) {
      if (CBase* partCopy = FindCopy(map, part.Object())) part.Set(partCopy);
      part.Object()->isPart = true;
    });
    copy->ForEachPart(owners);
    if (source == this) owners.lost = 0;  // a clone has no owner yet
  }
  GiveOwnersToCopies({known.begin(), known.end()}, map);
  if (owners.lost) GiveStandIns(made, map);
  for (auto& [source, copy] : made) copy->FinishClone(*source, map);
  return QV_S_OK;
}

void CBase::GiveStandIns(const CopyList& made, const PointerMap& map) {
  PointerMap standIns;
  for (const auto& [source, copy] : made) {
    StandInFinder finder(*source, copy, map, standIns);
    ForEachClonedPart(const_cast<CBase&>(*source),
                      [&](CStrongLink& part) { part.Object()->ForEachPart(finder); });
  }
  if (standIns.empty()) return;
  for (const auto& [source, copy] : made) {
    if (source != made.front().first) GiveOwners(const_cast<CBase&>(*source), *copy, standIns);
  }
}

Result CBase::Assign(CBase& target, ReleaseList& released, const std::function<void()>& assignment) try {
  if (&target != this && HasBelow(&target)) return QV_E_INVALIDARG;
  const ReleaseList former = PartLister::List(target);
  released.insert(released.end(), former.begin(), former.end());
  assignment();
  if (former.empty()) return QV_S_OK;

  // What the target no longer has must not go on naming it as its owner.
  std::set<const CBase*> kept;
  for (const CStrongLink& part : PartLister::List(target)) kept.insert(part.Object());
  OwnerRemover remover(target);
  Walk walk;
  for (const CStrongLink& part : former) {
    if (kept.contains(part.Object())) continue;
    walk.Start(part.Object());
    while (CBase* object = walk.Next()) object->ForEachPart(remover);
  }
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CBase::RemapReferences(const PointerMap& map) {
  class Remapper final : public Parts {
   public:
    explicit Remapper(const PointerMap& map) : map(map) {}

   protected:
    void Strong(CStrongLink&, unsigned) override {}
    void Weak(CWeakLink& target, unsigned rules) override {
      if (CBase* copy = FindCopy(map, target.Object())) target.Set(copy);
      else if (rules & NullIfOutside) target.Set(nullptr);
    }

   private:
    const PointerMap& map;
  } remapper(map);
  ForEachPart(remapper);
  return QV_S_OK;
}

Result CBase::RemapReferencesInTree(CBase* root, const PointerMap& map) try {
  if (!root) return QV_S_OK;
  Result failure = QV_S_OK;
  std::vector<CBase*> objects;
  root->FindAllByName(objects, {});
  for (CBase* object : objects) failure.Note(object->RemapReferences(map));
  return failure;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

}  // namespace QV
