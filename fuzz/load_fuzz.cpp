// Feeds the loader with damaged content files: load_fuzz [SECONDS] [SEED]. Under the sanitizers, whatever
// goes wrong ends it; so does a file that takes too long, or one that is saved and can't be loaded again.

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include "engine/audio/audio_cue.h"
#include "engine/controls/transform/flexi_control.h"
#include "engine/controls/transform/spring_control.h"
#include "engine/core/class_factory.h"
#include "engine/core/spatial/spatial.h"
#include "engine/scene/evaluation.h"
#include "plugins/repacker/engine_classes.h"
#include "tests/engine/core/content.h"
#include "tests/engine/core/filler.h"
#include "tests/system/stored_records.h"

namespace {

using namespace QV;
using namespace QV::Testing;
using Clock = std::chrono::steady_clock;

constexpr auto SLOWEST_LOAD = std::chrono::seconds(5);

struct StoredObject : StoredRecord {
  struct Level {
    size_t place;
    int32_t version;
  };
  std::vector<Level> levels = {};
};

template <typename T>
void Put(Bytes& bytes, size_t place, T value) {
  if (place + sizeof value <= bytes.size()) std::memcpy(&bytes[place], &value, sizeof value);
}

Bytes MakeRoot(const StoredObject& object, const Bytes& data) {
  ByteWriter root;
  root.Name("_Root").Name(object.className) << static_cast<uint32_t>(data.size()) << data;
  return MakeFile({}, {}, {}, root.bytes);
}

// Tries every place: a minor version that is too high is refused.
void FindLevels(StoredObject& object) {
  for (size_t place = 0; place + 8 <= object.data.size(); ++place) {
    const auto [major, minor] = ValueAt<std::array<int32_t, 2>>(object.data, place);
    if (major < 1 || major > 3 || minor < 0 || minor >= 99) continue;
    Bytes changed = object.data;
    Put(changed, place + 4, 99);
    CStream stream;
    if (Load(stream, MakeRoot(object, changed)) == QV_E_VERSION)
      object.levels.push_back({place, major * 100 + minor});
  }
}

// Likewise: a link that leads nowhere is gone when the object is saved.
void FindEmptyLinks(StoredObject& object) {
  const size_t identifier = MakeRoot(object, {}).size() + StoredRecord::IDENTIFIER;
  const auto save = [&](const Bytes& data) {
    Bytes file = SaveRoot(LoadRoot<CBase>(MakeRoot(object, data)));
    Put(file, identifier, uint64_t{0});
    return file;
  };
  const Bytes expected = save(object.data);
  for (size_t place = 0; place + 8 <= object.data.size(); ++place) {
    if (ValueAt<uint64_t>(object.data, place) != 0) continue;
    Bytes changed = object.data;
    Put(changed, place, 0x0123456789ABCDEF);
    if (save(changed) != expected) continue;
    object.links.push_back(place);
    place += 7;  // what starts inside it and ends in the next link would pass too
  }
}

// Where a zero is the length of a list, the file still loads with two zeroed elements in it, and is saved as
// it was: else its bytes may have been taken for another layout.
void FillLists(StoredObject& object) {
  for (size_t place = 16; place + 4 <= object.data.size(); ++place) {
    int32_t count;
    std::memcpy(&count, &object.data[place], sizeof count);
    for (size_t size = 4; count == 0 && size <= 100; size += 4) {
      Bytes changed = object.data;
      Put(changed, place, 2);
      changed.insert(changed.begin() + static_cast<std::ptrdiff_t>(place + 4), size * 2, std::byte{});
      const Bytes file = MakeRoot(object, changed), saved = SaveRoot(LoadRoot<CBase>(file));
      const ptrdiff_t behind = StoredRecord::IDENTIFIER + 8;
      if (saved.size() != file.size() ||
          !std::equal(changed.begin() + behind, changed.end(), saved.end() - std::ssize(changed) + behind))
        continue;
      object.data = changed;
      place += 3 + size * 2;
      break;
    }
  }
}

// A few frames, so that the damage reaches the decoder.
void GiveSound(CAudioData& clip) {
  clip.Format = WaveFormat::Pcm(96000, 16, 2);
  static_cast<void>(clip.SetPcmData(Bytes(400, std::byte{9})));
}

// One object of every class, with a value in every member.
std::vector<StoredObject> MakeSeeds() {
  std::vector<StoredObject> seeds;
  for (const auto& [name, create] : GetClassFactoryMap().Creators()) {
    const CPointer<CBase> object(create());
    Filler filler;
    object->DescribeMembers(filler);
    if (auto* clip = dynamic_cast<CAudioData*>(object.Get())) GiveSound(*clip);
    const Bytes file = SaveRoot(object);
    const size_t frame = 15 + 4 * 4 + 9 + 4 + object->StoredName().size() + 4;
    if (file.size() <= frame) continue;
    seeds.push_back(
        {{std::string(name), Bytes(file.begin() + static_cast<std::ptrdiff_t>(frame), file.end())}});
    FillLists(seeds.back());
    FindLevels(seeds.back());
    FindEmptyLinks(seeds.back());
  }
  return seeds;
}

// The objects of the sample scene, its root first. None if it can't be loaded.
std::vector<StoredObject> ReadScene() {
  const Bytes file = ReadFile(std::string(SAMPLES_PATH "/") + SAMPLE_NAME);
  const auto root = LoadRoot<CBase>(file);
  if (!root) return {};
  std::vector<StoredRecord> records = SplitRecords(Sections(SaveRoot(root)).objects);
  MatchIdentifiers(records, SplitRecords(Sections(SaveRoot(LoadRoot<CBase>(file))).objects));
  std::vector<StoredObject> scene;
  for (const StoredRecord& record : records) FindLevels(scene.emplace_back(StoredObject{record}));
  return scene;
}

// Makes files of a few objects that are linked at random, or of the whole scene with some links led astray,
// and damages some of their values.
class FileMaker {
 public:
  FileMaker(std::vector<StoredObject> seeds, std::vector<StoredObject> scene, uint32_t seed)
      : seeds(std::move(seeds)), scene(std::move(scene)), random(seed) {}

  // A scene takes as long as some hundred of the others.
  Bytes Make() { return Below(100) == 0 ? MakeScene() : MakeFew(); }

 private:
  Bytes MakeScene() {
    std::vector<StoredObject> objects = scene;
    for (size_t count = Below(6); count > 0; --count) Relink(objects[Below(objects.size())]);
    if (Below(4) == 0) Age(objects[Below(objects.size())]);
    for (size_t count = Below(6); count > 0; --count) Damage(objects[Below(objects.size())].data);
    return Frame(objects, false);
  }

  // To any object, or to the next one of the class that the link had.
  void Relink(StoredObject& object) {
    if (object.links.empty()) return;
    const size_t place = object.links[Below(object.links.size())];
    const auto identifier = [](const StoredObject& of) { return ValueAt<uint32_t>(of.data, of.IDENTIFIER); };
    const auto old = std::ranges::find(scene, ValueAt<uint32_t>(object.data, place), identifier);
    size_t target = Below(scene.size());
    if (Below(2) == 0) {
      while (scene[target].className != old->className) target = (target + 1) % scene.size();
    }
    Put(object.data, place, identifier(scene[target]));
  }

  Bytes MakeFew() {
    std::vector<StoredObject> objects(Below(6) + 1);
    for (size_t i = 0; i < objects.size(); ++i) {
      objects[i] = seeds[Below(seeds.size())];
      Put(objects[i].data, StoredRecord::IDENTIFIER, uint64_t{i + 1});
    }
    const bool withRings = Below(2) == 0;  // links back make them
    for (size_t i = 0; i < objects.size(); ++i) {
      for (const size_t place : objects[i].links) {
        const size_t first = withRings && Below(4) == 0 ? 0 : i + 1;
        if (Below(2) == 0 && first < objects.size())
          Put(objects[i].data, place, uint64_t{first + Below(objects.size() - first) + 1});
      }
    }
    if (Below(4) == 0) Age(objects[Below(objects.size())]);
    for (size_t count = Below(3); count > 0; --count) Damage(objects[Below(objects.size())].data);
    Bytes file = Frame(objects, true);
    if (Below(8) == 0) Damage(file);
    return file;
  }

  size_t Below(size_t limit) { return std::uniform_int_distribution<size_t>(0, limit - 1)(random); }

  // Gives a class level an older version.
  void Age(StoredObject& object) {
    const auto& [place, version] = object.levels[Below(object.levels.size())];
    const auto older = 100 + static_cast<int32_t>(Below(static_cast<size_t>(version - 99)));
    Put(object.data, place, older / 100);
    Put(object.data, place + 4, older % 100);
  }

  void Damage(Bytes& bytes) {
    constexpr int32_t odd[] = {0,   1,     2,         -1,        100,        255,
                               256, 65536, INT32_MAX, INT32_MIN, 0x3FFFFFFF, 0x7FC00000};
    if (bytes.empty()) return;
    const size_t place = Below(bytes.size());
    const auto position = bytes.begin() + static_cast<std::ptrdiff_t>(place);
    switch (Below(10)) {
      case 0:
        return bytes.resize(place);
      case 1:
        bytes.erase(position,
                    position + static_cast<std::ptrdiff_t>(std::min(Below(12), bytes.size() - place)));
        return;
      case 2:
        bytes.insert(position, Below(12), std::byte{});
        return;
      case 3:
      case 4:
      case 5:
        return Put(bytes, place, static_cast<uint8_t>(Below(256)));
      default:
        return Put(bytes, place, odd[Below(std::size(odd))]);
    }
  }

  // Mostly a file of the present version. Older ones have no sections, and the oldest no sizes.
  Bytes Frame(const std::vector<StoredObject>& objects, bool moreRoots) {
    const size_t kind = Below(12);
    ByteWriter section;
    for (const StoredObject& object : objects) {
      if (&object == &objects[0] || (moreRoots && Below(2) == 0)) section.Name("_Root");
      section.Name(object.className);
      if (kind != 0) section << static_cast<uint32_t>(object.data.size());
      section << object.data;
    }
    if (kind > 1) {
      ByteWriter list;
      list << 1;
      list.Name(objects[0].className) << static_cast<uint32_t>(objects[0].data.size()) << objects[0].data;
      return MakeFile({}, {}, Below(4) == 0 ? list.bytes : Bytes(), section.bytes);
    }
    ByteWriter file;
    file.Text("_QVKest") << static_cast<int32_t>(kind + 1) << static_cast<int32_t>(Below(10));
    if (kind == 0) file.Name("_TamorThumbnail") << Bytes(Below(40));
    else file.Name("").Name("");
    return (file << section.bytes).bytes;
  }

  std::vector<StoredObject> seeds;
  std::vector<StoredObject> scene;
  std::mt19937 random;
};

void UseSound(CBase* root) {
  if (auto* clip = dynamic_cast<CAudioData*>(root)) clip->GetClipDuration();
  auto* cue = dynamic_cast<CAudioCueBase*>(root);
  if (!cue) return;
  cue->GetDuration();
  cue->GetOwnDuration();
  cue->VolumeTimes.assign({0, 100});
  cue->VolumeDatas.assign({1, 0});
  std::vector<Time> times;
  std::vector<float> values;
  cue->BuildVolumeEnvelope(times, values);
}

void Use(CBase* root) {
  UseSound(root);
  PointerMap map;
  CPointer<CBase> clone;
  if (root->CloneWithMap(clone, map).Ok()) static_cast<void>(CBase::RemapReferencesInTree(clone, map));
  static_cast<void>(root->ResolveNames(root));
  root->MarkIfInIdSet({root->KestID});
  auto* object = dynamic_cast<CTamor*>(root);
  if (!object) return;
  auto* spatial = dynamic_cast<CSpatial*>(root);
  for (const Time time : {-100, 0, 150, 900}) {
    static_cast<void>(object->UpdateControls(time));
    static_cast<void>(object->ApplyControls(time));
    if (spatial) static_cast<void>(EvaluateScene(*spatial, time));
  }
  std::vector<CTamor*> controlled;
  static_cast<void>(object->CollectDataControlledObjects(controlled));
  if (!spatial) return;
  static_cast<void>(spatial->ComputeBoundingBox());  // an evaluation that fails doesn't come to it
  CBound bound;
  static_cast<void>(spatial->CollectChildBounds(bound, false));
}

enum class Outcome { Refused, Loaded, Lost };

// What a load leaves that fails has to be fit for use, though nobody has to be able to load it again.
Outcome Try(const Bytes& file) {
  CStream stream;
  const bool isLoaded = Load(stream, file).Ok();
  const Bytes saved = Save(stream);
  CStream again;
  if (isLoaded && !saved.empty() && Load(again, saved).Failed()) return Outcome::Lost;
  for (uint32_t i = 0; i < stream.GetRootCount(); ++i) Use(stream.GetRoot(i));
  for (uint32_t i = 0; i < stream.GetExtendInfoCount(); ++i) Use(stream.GetExtendInfo(i));
  return isLoaded ? Outcome::Loaded : Outcome::Refused;
}

}  // namespace

int main(int count, char** arguments) {
  const auto seconds = std::chrono::seconds(count > 1 ? std::atoi(arguments[1]) : 60);
  const auto seed = static_cast<uint32_t>(count > 2 ? std::atoi(arguments[2]) : std::random_device()());
  std::printf("seed %u\n", seed);
  RegisterEngineClasses();
  const std::vector<StoredObject> seeds = MakeSeeds();
  if (std::ranges::find(seeds, "CBoundingBox", &StoredObject::className)->links.size() != 3) {
    std::puts("the three links of a bounding box are not found");
    return 1;
  }
  const std::vector<StoredObject> scene = ReadScene();
  if (scene.empty() || scene[0].links.empty()) {
    std::puts("the sample scene or its links are not found");
    return 1;
  }
  CSpringData::IsPlaying = CFlexiControl::Play = true;
  FileMaker maker(seeds, scene, seed);
  uint64_t files = 0, loaded = 0;
  for (const auto end = Clock::now() + seconds; Clock::now() < end; ++files) {
    const Bytes file = maker.Make();
    const auto start = Clock::now();
    const Outcome outcome = Try(file);
    loaded += outcome == Outcome::Loaded;
    const bool slow = Clock::now() - start > SLOWEST_LOAD;
    if (!slow && outcome != Outcome::Lost) continue;
    std::printf("file %llu %s\n", static_cast<unsigned long long>(files),
                slow ? "takes too long" : "is saved and can't be loaded again");
    return 1;
  }
  std::printf("%llu files, %llu loaded\n", static_cast<unsigned long long>(files),
              static_cast<unsigned long long>(loaded));
}
