#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <optional>
#include <sstream>
#include <string>
#include <vector>

#include "base/text.h"
#include "engine/core/core_classes.h"
#include "engine/core/member_visitor.h"
#include "engine/core/records/custom_data.h"
#include "tests/engine/core/content.h"
#include "tests/engine/core/copies.h"

// Data records written by hand, in files that also have four objects to link to, named A to D.
namespace QV::Testing {

inline Bytes Floats(int first, int last) {
  ByteWriter writer;
  for (int value = first; value <= last; ++value) writer << static_cast<float>(value);
  return writer.bytes;
}

constexpr uint32_t Narrow(char object) {
  return 0xF00D0000 + static_cast<uint32_t>(object);
}
constexpr uint64_t Wide(char object) {
  return Narrow(object);
}
constexpr uint64_t NOWHERE = 0;

// All that an object describes above its base, on one line: Group{Name=value List=1..4,7}.
class Outline final : public CMemberVisitor {
 public:
  static std::string Of(CBase& object) {
    Outline outline;
    object.DescribeMembers(outline);
    EXPECT_EQ(std::ranges::count(outline.text, '{'), std::ranges::count(outline.text, '}'));
    const size_t base = outline.text.find("CBase Member{");
    EXPECT_NE(base, std::string::npos);
    return outline.text.substr(0, base ? base - 1 : 0);
  }

  void Open(std::u16string_view heading) override { Add(WideToNarrowString(heading) + '{'); }
  void OpenElement(uint32_t index) override { Add('#' + std::to_string(index) + '{'); }
  void Close() override { text += '}'; }
  void Member(std::u16string_view name, MemberAddress value) override {
    std::visit([&](auto* member) { Add(name, Show(*member)); }, value);
  }
  void TimeMember(std::u16string_view name, Time& value) override { Add(name, Show(value) + "ms"); }
  void ColorMember(std::u16string_view name, CVector3<float>& rgb) override { Add(name, "rgb " + Show(rgb)); }
  void EnumMember(std::u16string_view name, int32_t& value, std::span<const char16_t* const> names) override {
    const auto index = static_cast<size_t>(value);
    Add(name, index < names.size() ? WideToNarrowString(names[index]) : Show(value));
  }
  void ObjectMember(std::u16string_view name, CBase* object) override {
    Add(name, '&' + (object ? Show(object->Name) : ""));
  }
  void PixelMember(std::u16string_view, CPixelBuffer&) override {}
  void TextMember(std::u16string_view name, std::u16string_view shown) override {
    Add(name, '(' + WideToNarrowString(shown) + ')');
  }

 private:
  template <typename T>
  static void Collect(const T& value, std::vector<double>& numbers) {
    if constexpr (std::is_arithmetic_v<T>) {
      numbers.push_back(static_cast<double>(value));
    } else if constexpr (requires { value.begin(); }) {
      for (const auto& element : value) Collect(element, numbers);
    } else {
      Collect(std::bit_cast<std::array<float, sizeof(T) / 4>>(value), numbers);
    }
  }

  static std::string Show(const std::u16string& value) { return WideToNarrowString(value); }
  static std::string Show(bool value) { return value ? "yes" : "no"; }
  template <typename T>
  static std::string Show(const T& value) {
    std::vector<double> numbers;
    Collect(value, numbers);
    std::ostringstream shown;
    for (size_t first = 0, last = 0; first < numbers.size(); first = ++last) {
      while (last + 1 < numbers.size() && numbers[last + 1] == numbers[last] + 1) ++last;
      if (last == first + 1) last = first;
      shown << (first ? "," : "") << numbers[first];
      if (last > first) shown << ".." << numbers[last];
    }
    return shown.str();
  }

  void Add(const std::string& piece) { text += (text.empty() || text.back() == '{' ? "" : " ") + piece; }
  void Add(std::u16string_view name, const std::string& value) {
    Add(WideToNarrowString(name) + '=' + value);
  }

  std::string text;
};

// A file with one record, from what follows the level of CCustomData. The four objects stand behind it, so it
// loads only when the record is read to its exact end.
template <typename T>
class RecordFile {
 public:
  explicit RecordFile(const Bytes& levels, std::string_view className = T::Info.name) {
    RegisterCoreClasses();
    ByteWriter scene;
    scene.Name("_Root") << MakeRecord(className, 1, Pack(2, 3, NOWHERE, levels));
    for (const char name : {'A', 'B', 'C', 'D'}) {
      const Bytes group =
          Pack(2, 1, Wide(name), 1, static_cast<char16_t>(name), 2, 1, NOWHERE, NOWHERE, NOWHERE, 1, 0, 0);
      scene.Name("_Root").Name("CGroupData") << static_cast<uint32_t>(group.size()) << group;
    }
    result = Load(stream, MakeFile({}, {}, {}, scene.bytes), PARSE_ALL, 0);
    if (result.Ok() && stream.GetRootCount() != 5) result = QV_E_BADFORMAT;
  }

  Result result = QV_S_OK;

  T* operator->() const { return &**this; }
  T& operator*() const {
    if (result.Failed()) throw std::runtime_error("the file is refused");
    return dynamic_cast<T&>(*stream.GetRoot(0));
  }
  CBase* Object(char name) const { return stream.GetRoot(static_cast<uint32_t>(name - 'A' + 1)); }

  void ExpectSaved(Bytes levels) const {
    for (const char name : {'A', 'B', 'C', 'D'}) {
      while (const auto link = std::ranges::search(levels, Pack(Wide(name))))
        std::ranges::copy(Pack(Object(name)->KestID), link.begin());
    }
    const Bytes expected = MakeRecord(T::Info.name, (*this)->KestID, Pack(2, 3, NOWHERE, levels));
    const Bytes file = SaveRoot(&**this);
    const auto record = file.begin() + FIRST_RECORD;
    EXPECT_EQ(Bytes(record, record + (*this)->GetSaveSize()), expected);
  }

 private:
  CStream stream;
};

// A row in the history of a level: fields that the versions from `first` to `last` store.
struct Fields {
  int32_t first, last;
  Bytes stored;
  Bytes otherwise = {};  // what is saved in their place after a load of a version that doesn't give them
  std::optional<int32_t> givenSince = {};  // where that is not `first`
};
constexpr int32_t NOW = 999;

// The rows in stored order, from the oldest version that is known to the one that is written.
struct History {
  int32_t oldest, newest;
  std::vector<Fields> rows;
  Bytes baseLevels = {};

  Bytes StoredAt(int32_t version) const {
    Bytes bytes = Pack(baseLevels, version / 100, version % 100);
    for (const Fields& row : rows) {
      if (row.first <= version && version <= row.last) bytes = Pack(bytes, row.stored);
    }
    return bytes;
  }
  Bytes SavedAfter(int32_t version) const {
    Bytes bytes = Pack(baseLevels, newest / 100, newest % 100);
    for (const Fields& row : rows) {
      if (row.last == NOW)
        bytes = Pack(bytes, row.givenSince.value_or(row.first) <= version ? row.stored : row.otherwise);
    }
    return bytes;
  }
};

// Every version loads to its end and is saved as the newest, which describes itself as given; the next one is
// refused. Whatever loads with a count or a link out of bounds can be described, cloned and saved.
template <typename T>
void ExpectHistory(const History& history, std::string_view outline) {
  for (int32_t version = history.oldest; version <= history.newest; ++version) {
    SCOPED_TRACE(version);
    const Bytes stored = history.StoredAt(version);
    RecordFile<T>(stored).ExpectSaved(history.SavedAfter(version));

    for (size_t place = 0; place + 4 <= stored.size(); place += version == history.newest ? 1 : 7) {
      Bytes damaged = stored;
      std::ranges::copy(Pack(place % 2 ? INT32_MAX : -1), &damaged[place]);
      const RecordFile<T> file(damaged);
      EXPECT_NE(file.result, QV_E_OUTOFMEMORY);
      if (file.result.Failed()) continue;
      Outline::Of(*file);
      EXPECT_TRUE(SaveAndLoad(CloneOf(*file).Get()));
    }
  }
  EXPECT_EQ(Outline::Of(*RecordFile<T>(history.StoredAt(history.newest))), outline);
  EXPECT_EQ(RecordFile<T>(history.StoredAt(history.newest + 1)).result, QV_E_VERSION);
}

}  // namespace QV::Testing
