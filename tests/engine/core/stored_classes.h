/*
 * Runs the same checks on each class of a family, with the class name as test parameter. ClassesOf
 * collects the names while the test program sets itself up; each test then creates an object
 * through the class factory, lets a Filler give its members values, and saves, loads, truncates,
 * copies or assigns it.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "engine/core/class_factory.h"
#include "tests/engine/core/content.h"
#include "tests/engine/core/filler.h"

// What holds for every class that can be stored. The test program of a family of classes includes this once:
//
//   INSTANTIATE_TEST_SUITE_P(Core, StoredClass, ClassesOf(RegisterCoreClasses), StoredClassName);
namespace QV::Testing {

class StoredClass : public testing::TestWithParam<std::string> {
 protected:
  CPointer<CBase> Make() const { return CPointer<CBase>(GetClassFactoryMap().Find(GetParam())()); }
};

// The identifier is new with every load; it stands behind the frame, the class name and three numbers.
inline Bytes WithoutIdentifier(Bytes file, std::string_view className) {
  // For "CNode" the eight bytes start 4 + 5 + 12 = 21 bytes behind FIRST_RECORD. The file is taken
  // by value, so the caller's bytes keep their identifier.
  std::fill_n(file.begin() + static_cast<std::ptrdiff_t>(FIRST_RECORD + 4 + className.size() + 12), 8,
              std::byte{0});
  return file;
}

TEST_P(StoredClass, SavesWhatItMeasuresAndLoadsWhatItSaved) {
  const CPointer<CBase> object = Make();
  Filler filler;
  object->DescribeMembers(filler);
  const Bytes saved = SaveRoot(object);
  EXPECT_EQ(saved.size(), FIRST_RECORD + object->GetSaveSize());

  const CPointer<CBase> loaded = LoadRoot<CBase>(saved);
  ASSERT_TRUE(loaded);
  EXPECT_EQ(loaded->GetClassInfo().id, object->GetClassInfo().id);
  EXPECT_EQ(WithoutIdentifier(SaveRoot(loaded), object->StoredName()),
            WithoutIdentifier(saved, object->StoredName()));
}

TEST_P(StoredClass, RefusesEveryTruncation) {
  const CPointer<CBase> object = Make();
  Filler filler;
  object->DescribeMembers(filler);
  const Bytes saved = SaveRoot(object);
  // Goes through every prefix, from the empty file to one that lacks its last byte, each with a
  // new stream so that nothing is left from the load before.
  for (size_t length = 0; length < saved.size(); ++length) {
    const Bytes truncated(saved.begin(), saved.begin() + static_cast<std::ptrdiff_t>(length));
    CStream stream;
    EXPECT_TRUE(Load(stream, truncated).Failed()) << "at " << length << " of " << saved.size();
  }
}

TEST_P(StoredClass, CopiesAndAssignsItsValues) {
  const CPointer<CBase> object = Make();
  Filler filler;
  object->DescribeMembers(filler);
  CPointer<CBase> copy;
  ASSERT_EQ(object->CreateCopy(copy), QV_S_OK);
  EXPECT_NE(copy->KestID, object->KestID);
  copy->Name = object->Name;  // not every class copies it
  EXPECT_EQ(copy->GetSaveSize(), object->GetSaveSize());

  if (GetParam() == "CKeyframeClipControl") return;  // is never assigned
  const CPointer<CBase> target = Make();
  ReleaseList released;
  EXPECT_EQ(object->AssignTo(target, released), QV_S_OK);
  EXPECT_EQ(target->Name, object->Name);
  EXPECT_EQ(object->AssignTo(nullptr, released), QV_E_INVALIDARG);
}

// The classes that a family registers.
inline auto ClassesOf(void (*registerClasses)()) {
  ClassFactoryMap& map = GetClassFactoryMap();
  // The map is emptied first so that it afterwards holds just what registerClasses adds. The
  // earlier entries are put back below, together with the new ones.
  ClassFactoryMap before = std::exchange(map, {});
  registerClasses();
  std::vector<std::string> names;
  for (const auto& [name, creator] : map.Creators()) {
    names.emplace_back(name);
    before.Register(name, creator);
  }
  map = std::move(before);
  // Sorting keeps the order of the tests independent of that of the map.
  std::ranges::sort(names);
  return testing::ValuesIn(names);
}

inline std::string StoredClassName(const testing::TestParamInfo<std::string>& info) {
  std::string name = info.param;
  // GoogleTest accepts only letters, digits and underscores in the name of a parameter.
  std::ranges::replace(name, '\n', '_');
  return name;
}

}  // namespace QV::Testing
