#include "engine/controls/media/anm_image_control.h"

#include "engine/core/loader.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

constexpr double MILLISECONDS_PER_DELAY = 10;

}  // namespace

void CAnmImageControl::TransferFields(Record& record) {
  record.Link(AnmImage, record.Since(2, 1));
}

CBase* CAnmImageControl::GetStoredTarget() const {
  return TargetImage ? TargetImage.Get() : CControl::GetStoredTarget();
}

void CAnmImageControl::TransferTarget(Record& record, bool wide) {
  CLink<CBase> target = GetStoredTarget();
  record.Link(target, wide);
  record.Later([this, target](const CLoadContext& context) {
    TargetImage = dynamic_cast<CImage*>(context.Find(target));
    Object = dynamic_cast<CTamor*>(context.Find(target));
    return QV_S_OK;
  });
}

void CAnmImageControl::ForEachPart(Parts& parts) {
  CControl::ForEachPart(parts);
  parts.Own(AnmImage, Parts::Unresolved);
  parts.Owner(TargetImage);
}

void CAnmImageControl::FinishClone(const CBase& source, const PointerMap& map) {
  CControl::FinishClone(source, map);
  const CLink<CImage>& image = static_cast<const CAnmImageControl&>(source).TargetImage;
  if (image) originalImage = image;
}

Result CAnmImageControl::SetTarget(CTamor* object) {
  const Result result = CControl::SetTarget(object);
  if (result == QV_S_OK && object && !TargetImage && originalImage && object->HasBelow(originalImage))
    TargetImage = originalImage;
  return result;
}

void CAnmImageControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &LastIndex);
}

Time CAnmImageControl::SumDelays(size_t first) const {
  double sum = 0;
  for (size_t i = first; AnmImage && i < AnmImage->Frames.size(); ++i)
    sum += AnmImage->Frames[i].Delay * MILLISECONDS_PER_DELAY;
  return ToTime(sum);
}

uint32_t CAnmImageControl::FindFrame(Time time) const {
  if (time <= 0) return 0;
  uint32_t frame = 0;
  for (double next = 0; frame + 1 < AnmImage->Frames.size(); ++frame) {
    next += AnmImage->Frames[frame + 1].Delay * MILLISECONDS_PER_DELAY;
    if (IsBefore(time, ToTime(next))) break;
  }
  return frame;
}

Result CAnmImageControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  if (!TargetImage) return QV_E_INVALIDARG;
  if (!AnmImage) return QV_S_FALSE;
  int32_t pass = 0;
  LastIndex = FindFrame(MapRepeatTime(time, SumDelays(0), pass));
  CAnmImage::CFrame frame;
  if (AnmImage->GetFrame(LastIndex, frame).Failed() || !frame.Image) return QV_S_FALSE;
  constexpr int32_t whole = INT32_MAX;  // it is cut to the frame's size
  static_cast<void>(TargetImage->DrawImage(frame.Pos.X, frame.Pos.Y, *frame.Image, 0, 0, whole, whole, 255));
  return QV_S_OK;
}

}  // namespace QV
