#include "engine/controls/media/environment_controls.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/scene/environment/image_light.h"

namespace QV {
namespace {

struct ImageLightValues {
  using Target = CImageLight;
  static auto Fields(CImageLight& light) { return std::tie(light.Strength); }
};

struct HdrValues {
  using Target = CScene;
  static auto Fields(CScene& scene) {
    return std::tie(scene.HDREnable, scene.HDRBrightThreshold, scene.HDRBloomScale, scene.HDRToneEnable,
                    scene.HDRGaussianScalar, scene.HDRExposure, scene.HDRAdaptSpeed, scene.HDRGlareType,
                    scene.HDRGlareScale);
  }
};

// Version 1.00 of both controls has the times, the values of each key in `bytes` bytes, and the transitions.
template <typename Key>
void TransferEnvironmentKeys(Record& record, std::vector<Key>& keys, size_t bytes) {
  if (record.Since(1, 1)) return record.Keys(keys);
  KeyColumns columns(record, keys);
  columns.Times(1, 1);
  columns.Records(bytes, [&record](Key& key) { key.TransferFields(record); });
  columns.Value(&Key::TransitionType);
}

}  // namespace

void CImageLightControl::TransferFields(Record& record) {
  TransferEnvironmentKeys(record, Keys, 5);
}

void CImageLightControl::DescribeMembers(CMemberVisitor& visitor) {
  DescribeKeyGroup(visitor, u"CImageLightControl Member", u"LastIndex", LastIndex, Keys);
  CDataControl::DescribeMembers(visitor);
}

Result CImageLightControl::ApplyControls(Time time) {
  if (const Result result = ApplySubControls(time); result != QV_S_OK) return result;
  auto* light = GetTargetAs<CImageLight>();
  if (!light) return QV_E_INVALIDARG;
  if (const auto keys = FindKeysAround(time, Keys, LastIndex)) {
    const ShownValues<ImageLightValues> shown(*light);
    light->Active = keys.Previous->Active;
    light->Strength = keys.Between(&CIblKey::Strength, keys.Eased());
  }
  return QV_S_OK;
}

void CHDRControl::TransferFields(Record& record) {
  TransferEnvironmentKeys(record, Keys, 30);
}

void CHDRControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &LastIndex);
  DescribeKeys(visitor, u"CHdrKey", Keys);
}

Result CHDRControl::ApplyControls(Time time) {
  if (const Result result = ApplySubControls(time); result != QV_S_OK) return result;
  auto* scene = GetTargetAs<CScene>();
  if (!scene) return QV_E_INVALIDARG;
  if (const auto keys = FindKeysAround(time, Keys, LastIndex)) {
    const ShownValues<HdrValues> shown(*scene);
    const float eased = keys.Eased();
    scene->HDREnable = keys.Previous->HDREnable;
    scene->HDRBrightThreshold = keys.Between(&CHdrKey::BrightThreshold, eased);
    scene->HDRBloomScale = keys.Between(&CHdrKey::BloomScale, eased);
    scene->HDRToneEnable = keys.Previous->ToneEnable;
    scene->HDRGaussianScalar = keys.Between(&CHdrKey::GaussianScalar, eased);
    scene->HDRExposure = keys.Between(&CHdrKey::Exposure, eased);
    scene->HDRAdaptSpeed = keys.Between(&CHdrKey::AdaptSpeed, eased);
    scene->HDRGlareType = keys.Previous->GlareType;
    scene->HDRGlareScale = keys.Between(&CHdrKey::GlareScale, eased);
  }
  return QV_S_OK;
}

}  // namespace QV
