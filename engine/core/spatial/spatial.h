#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "engine/core/animation/tamor.h"
#include "engine/core/math/bound.h"
#include "engine/core/math/rts.h"
#include "engine/core/math/world_parts.h"
#include "engine/core/stored_form.h"

namespace QV {

class CBoundingMesh;

enum class ERenderState : int32_t { RS_WireFrame, RS_GouraudShading, RS_Normal };

// The base of everything that has a place in the scene. It keeps the transform at rest and the evaluated one;
// controls and derived classes compute the latter.
class CSpatial : public Stored<CSpatial, CTamor, "CSpatial", 2, 7>, public CWorldParts {
 public:
  // A range of times over which the evaluated transform is held.
  struct StickyRange {
    bool Enable = false;
    Renewed<Time> Start;
    Renewed<Time> End;
  };

  Unassigned<CPointer<CBase>> ExtraSubObject;
  CPointer<CBase> SubObject;  // of a mesh its material; of a node what has no place, as a sky
  CPointer<CBoundingMesh> BoundingMeshes;
  Unassigned<CLink<CSpatial>> Parent;  // who has this object below it
  int32_t Inherited = 0;               // bits: what the parent's transform doesn't pass on
  // At rest. Only a transform control takes the object there, and along with its parent: each object needs
  // one, if only a CKeyframeControl without keys.
  CRts Basis;
  CRts Local;  // evaluated, like the parts in the world
  CBound WorldBound;
  // A host shows what is Active and neither hidden nor culled.
  bool Active = true;      // at this time: selectors and boolean controls switch it
  bool IsHide = false;     // for good, with all that is below
  bool ForceCull = false;  // the host's own, and not stored
  bool Freeze = false;
  ERenderState RenderState = ERenderState::RS_Normal;
  Personal<int32_t> Depth;  // update depth, valid while the object is not Dirty
  int32_t CurrLod = 0;
  Unassigned<StickyRange> Sticky;

  // For controls that leave the object where it is, as with SM_CURRENT_WORLD: where a host has put it, in
  // place of its Basis. A WorldMatrix alone counts, too: who changes it only to draw puts back what the last
  // update has left there. What stands below a moved object follows by itself. Before the first update only
  // the Basis counts. A Local that equals the Basis gives the object back to its controls.
  struct Placement {
    CRts Local;
    CWorldParts World;
  };
  struct HostPlace {
    std::optional<CRts> Given;
    CRts Basis;      // a new one takes its place again
    Placement Last;  // as controls have left the object
  };
  Rare<HostPlace> PutByHost;
  Placement GetPlacement() const { return {Local, *this}; }

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  virtual void SetParent(CSpatial* parent) {
    Parent = CLink<CSpatial>(parent);
    NoteNewBelow(parent);
  }
  Result AppendBoundingMesh(CBoundingMesh* mesh);

  Result UpdateControls(Time time) override;
  Result ApplyControls(Time time) override;
  void ListDataControlled(DataCollector& collector) override;
  bool HasDependentControls() const;
  bool IsBelow(const CSpatial& object) const;  // or the object itself
  bool IsHidden() const;                       // by a selector above, whatever IsHide says

  // For a copy that is to show the same: takes over what the two can share.
  virtual void ShareWith(const CSpatial&) {}

  // Appends the object, and for some classes what is below it. What a camera follows comes again.
  virtual Result CollectObjects(std::vector<CSpatial*>& objects);

  // Computes WorldBound.
  virtual Result ComputeBoundingBox() = 0;
  virtual Result CollectChildBounds(CBound&, bool /*skipHidden*/) { return QV_S_FALSE; }

  // As GetDataUpdateDepth, with the parents and the objects that this one depends on.
  virtual Result GetDataUpdateDepthWithParent(Time time, DepthCounter& depth) {
    return ComputeDataUpdateDepth(time, depth);
  }
  Result RaiseDataUpdateDepthWithParent(Time time, DepthCounter& depth);
  Result RaiseToDepth(Time time, DepthCounter& depth, DepthCounter::Compute compute) {  // its own
    if (!Active) depth.WakeIfHidden(*this);
    return depth.RaiseToKept(*this, Depth, time, compute);
  }
  virtual int32_t GetMinimumUpdateDepth() const { return 0; }

  // Searches that nodes limit to those with a custom identifier.
  virtual CBase* FindByNameWithCustomID(int32_t, const Search& search) { return FindByName(search); }
  virtual void FindAllByNameWithCustomID(std::vector<CBase*>& found, int32_t, const Search& search) {
    FindAllByName(found, search);
  }

 protected:
  void ForEachSpatialPart(Parts& parts, unsigned meshRules);  // where a class has rules for BoundingMeshes
  Result ComputeDataUpdateDepth(Time time, DepthCounter& depth);

  // For selectors: whether another child than this one is shown, and that what is hidden has to be looked at
  // again, as some of it may be Active.
  virtual bool Hides(const CSpatial&) const { return false; }
  virtual void ForgetHidden() {}

  Result Assign(CBase& target, ReleaseList& released, const std::function<void()>& assignment);  // for Stored
  static void NoteNewBelow(CSpatial* parent);  // something that may be Active

 private:
  Result RaiseAboveSources(Time time, DepthCounter& depth);

  [[no_unique_address]] StoredForm<ScaledMatrixParts> storedBasis;
};

}  // namespace QV
