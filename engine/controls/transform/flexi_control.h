#pragma once

#include <vector>

#include "engine/controls/transform/control_set.h"
#include "engine/controls/transform/flexi_network.h"
#include "engine/controls/transform/rts_control.h"

namespace QV {

class CFlexiData;

// Makes its target a node of a flexible sheet or strand.
class CFlexiControl : public Stored<CFlexiControl, CRTSControl, "CFlexiControl", 2, 2> {
 public:
  // Set by the host alone. Networks move while it plays. Else their objects keep their transforms.
  static inline bool Play = false;

  CPointer<CFlexiData> FlexiData;
  Renewed<bool> MatrixReady;  // once it has taken over its target's transform
  Personal<float> LastTime;   // of the last evaluation, in milliseconds
  bool Fixed = false;         // whether the node is held by the target's animation

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result UpdateControls(Time time) override;
  Time GetEndTime() const override { return TIME_ZERO; }
  bool FollowsObjects() const override { return true; }
  Result RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) override;

 private:
  friend class CFlexiData;

  void TakePosition(const CVector3<float>& position);
  void PointAlong(CVector3<float> row);
};

// A network of nodes and springs. Each node moves the target of the member in the same place, and the first
// one that is not fixed drives them all. A network that lacks a member or a target is stiff.
class CFlexiData : public Stored<CFlexiData, CControlSet<CFlexiControl>, "CFlexiData", 2, 2>,
                   public FlexiNetwork {
 public:
  Renewed<bool> PositionReady;  // once the nodes are placed
  Renewed<bool> IsMeasured;     // once the springs have their lengths, from the objects at rest

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  Result ResolveReferences(const CLoadContext& context) override;

  // Takes the nodes' places from the members as they are, once the last one asks.
  void InitializePositions(const CFlexiControl& control, float time);
  bool IsReady();

  bool IsDriver(const CFlexiControl& control) const;

  // Takes the steps from the last time to another one, in milliseconds. They lie a 60th of a second apart,
  // however often this is called; after a longer pause there is only one.
  void Drive(float lastTime, float time);

  // The control whose target has to be up to date before that of another one.
  const CFlexiControl* GetForerunner(const CFlexiControl& control);

 private:
  bool IsComplete() const;
  bool IsForeign(const CFlexiControl& control) const;
  std::vector<FlexiAnchor> GetAnchors(const CVector3<float>& way) const;
  void SortMembers();

  CVector3<float> GetHold() const;  // where the first fixed node is

  // Between two steps the nodes go on as they did before, and at a cut along with the hold.
  struct Motion {
    CVector3<float> Place;  // in the last frame with a step
    CVector3<float> Speed;  // for each millisecond
  };
  void NoteMotions(float time, float simulated);

  Personal<float> lastStep;            // in milliseconds
  Personal<CVector3<float>> lastHold;  // in the last frame
  Personal<CVector3<float>> drift;     // the hold's way since the last frame with a step
  Personal<float> lastMotion;          // the time of that frame
  Personal<std::vector<Motion>> motions;
  std::vector<CLink<CFlexiControl>> fixedControls;
  std::vector<CLink<CFlexiControl>> dynamicControls;
};

}  // namespace QV
