#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/progress.h"
#include "base/result.h"
#include "engine/core/class_info.h"
#include "engine/core/pointer.h"

namespace QV {

class CLoadContext;
class CMemberVisitor;
class NameFinder;
class Parts;
class Record;

// Told when an object that it watches is destroyed; the object's name and identifier still stand then.
class CBaseListener {
 public:
  virtual void OnDestroyed(CBase* object) = 0;

 protected:
  ~CBaseListener() = default;
};

// Shown the objects that hang directly below an object. Where these form a hierarchy of their own, a level is
// opened below the one that was shown last.
class CSubObjectVisitor {
 public:
  virtual void Visit(CBase* object, bool owned) = 0;
  virtual void OpenLevel() {}
  virtual void CloseLevel() {}

 protected:
  ~CSubObjectVisitor() = default;
};

// Which objects a search is for.
struct Search {
  using Comparison = bool (*)(std::u16string_view objectName, std::u16string_view searched);

  std::optional<std::u16string_view> Name = {};  // any name when there is none
  const ClassInfo* Class = nullptr;              // any class when null
  bool KindOf = true;                            // classes derived from Class too
  bool OnlyMarked = false;
  Comparison Compare = [](std::u16string_view a, std::u16string_view b) { return a == b; };

  bool Matches(const CBase& object) const;
};

// From each object that was cloned to its copy.
using PointerMap = std::unordered_map<const CBase*, CBase*>;

// The root of everything that a content file stores. An object is shared through links that count, and goes
// with the last of them. Derived classes say in TransferFields what they store and in ForEachPart what hangs
// below them; searching, marking, cloning, saving and the rest follow from these two.
class CBase {
 public:
  using StoredClass = CBase;
  static constexpr ClassInfo Info{"CBase", nullptr, 2, 1, ClassIdFromName("CBase")};

  std::u16string Name;
  const ObjectID KestID;  // stands for the object in a file
  bool Modified = false;  // set by whoever changes what is stored
  bool Marked = false;

  virtual ~CBase();

  virtual const ClassInfo& GetClassInfo() const { return Info; }
  int32_t GetVersion() const { return GetClassInfo().Version(); }
  virtual std::string_view StoredName() const { return GetClassInfo().name; }
  CBase* DynamicCast(const ClassInfo& info) { return GetClassInfo().IsKindOf(info) ? this : nullptr; }

  // Measures, writes, reads or links all that is stored. A class lists its own fields, in stored order, in
  // TransferFields, and Stored does the rest.
  virtual void Transfer(Record& record);
  virtual void TransferFields(Record& record);

  // The links of the class, in the order in which they are walked.
  virtual void ForEachPart(Parts&) {}
  virtual CBase* GetNextInChain() const { return nullptr; }

  // The same for the inspector.
  virtual void DescribeMembers(CMemberVisitor& visitor);
  virtual void DescribeFields(CMemberVisitor& visitor);

  // The first object that matches, here or below, and all of them.
  CBase* FindByName(const Search& search);
  void FindAllByName(std::vector<CBase*>& found, const Search& search);

  // Marks the objects in the set and all that have one of them below, here and below. Answers whether this
  // object is marked now.
  bool MarkIfInIdSet(const std::set<ObjectID>& identifiers);
  void ClearMarked();

  bool HasBelow(const CBase* object);  // or is it

  // No object comes to hang below itself: every operation that gives one a part asks here first, and changes
  // nothing on QV_E_INVALIDARG. Whoever writes a link into a member answers for it; a ring isn't saved.
  Result Admit(CBase* part);

  virtual void EnumerateSubObjects(CSubObjectVisitor& visitor);
  virtual bool HasContent();  // whether anything hangs below

  // A new object of the same class with the same values, without what hangs below this one.
  Result CreateCopy(CPointer<CBase>& copy) const;

  // A copy with copies of all that hangs below. What the map knows already is shared, not copied again.
  Result CloneWithMap(CPointer<CBase>& copy, PointerMap& map) const;

  // After cloning: links to objects that were cloned lead to their copies, here and below. The first failure
  // is answered when all have had their turn.
  static Result RemapReferencesInTree(CBase* root, const PointerMap& map);

  // Gives the values to an object of the same class, which then shares what hangs below this one. What the
  // target had there goes to the release list. The shared parts stay bound to this object, as its controls or
  // its children: an object can't be restored from its clone this way. QV_E_INVALIDARG for a target that
  // hangs below this one.
  virtual Result AssignTo(CBase* target, ReleaseList& released) = 0;

  // Looks up again, below another root, what this object and those below it link to by name. What is there
  // already stays.
  Result ResolveNames(CBase* root);

  // After a load, when every link stands: repairs on links first, for all objects, then what needs them.
  virtual Result ResolveReferences(const CLoadContext&) { return QV_S_FALSE; }
  virtual Result PostLoad(const CLoadContext&) { return QV_S_FALSE; }

  // Before the object is measured and written: encodes what is stored encoded.
  virtual Result PrepareSave(CProgress*) { return QV_S_OK; }

  // Around the writing: what controls show in place of the object's own values isn't stored.
  virtual void PutOwnValues(bool) {}

  virtual uint32_t GetSaveSize();  // the whole record, header included
  uint64_t GetObjectSize();        // roughly, in memory

  void AddListener(CBaseListener* listener);
  void RemoveListener(CBaseListener* listener);

  uint32_t References() const { return references; }

 protected:
  static void OpenGroup(CMemberVisitor& visitor, const ClassInfo& info);

  CBase();
  CBase(const CBase& other);
  CBase& operator=(const CBase& other);

  // A full copy that shares all that hangs below; null when the class is abstract.
  virtual CBase* Duplicate() const = 0;
  virtual size_t OwnSize() const = 0;

  // What the class links to by name; those below are asked in their turn.
  virtual Result ResolveOwnNames(NameFinder&) { return QV_S_OK; }

  virtual Result RemapReferences(const PointerMap& map);

  // For a clone, when the copies of all that hangs below its source are linked.
  virtual void FinishClone(const CBase&, const PointerMap&) {}

  template <typename T>
  Result SetPart(CPointer<T>& link, std::type_identity_t<T>* part) {
    if (const Result result = Admit(part); result.Failed()) return result;
    link = part;
    Modified = true;
    return QV_S_OK;
  }

  // Runs the assignment to a target. The parts that the target had go to the release list, and no longer name
  // it as their owner.
  Result Assign(CBase& target, ReleaseList& released, const std::function<void()>& assignment);

 private:
  friend class CStrongLink;
  friend class CWeakLink;
  friend class Structure;
  friend class Walk;

  using CopyList = std::vector<std::pair<const CBase*, CPointer<CBase>>>;

  static void Destroy(CBase* object);
  CPointer<CBase> DuplicateWhole() const;
  Result CloneTree(PointerMap& map, CopyList& made) const;
  static void GiveStandIns(const CopyList& made, const PointerMap& map);

  Anchor& GetAnchor() {
    if (!anchor) anchor = new Anchor{this};
    return *anchor;
  }

  bool isWalked = false;  // only while a walk is under way
  bool isPart = false;    // or has been: admitted, loaded or cloned as one
  uint32_t references = 0;
  Anchor* anchor = nullptr;  // made for the first weak link or listener
  union {
    size_t place = 0;  // in the Structure that measured it last
    CBase* nextToGo;   // while it waits to be deleted: nobody owns it then, and it has no place
  };
};

// What a class lists without deriving from Stored would be lost.
template <typename Class, typename Above = typename Class::StoredClass>
inline constexpr bool HasLevelForItsFields =
    std::conjunction_v<std::is_same<decltype(&Class::TransferFields), decltype(&Above::TransferFields)>,
                       std::is_same<decltype(&Class::DescribeFields), decltype(&Above::DescribeFields)>>;

inline CWeakLink::CWeakLink(CBase* target) {
  if (!target) return;
  address = &target->GetAnchor();
  ++address->holders;
}

inline void CStrongLink::AddReference() {
  if (IsBound()) ++address->references;
}

inline void CStrongLink::ReleaseReference() {
  if (IsBound() && --address->references == 0) CBase::Destroy(address);
}

}  // namespace QV
