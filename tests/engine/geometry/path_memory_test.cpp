/*
 * Replaces the program's global operator new and delete so that allocation can be made to fail
 * after a chosen number of successes. Work on a path is then repeated with one more allocation
 * each time until it succeeds, and after each attempt the path must either answer for its whole
 * present curve or not at all. A load is treated the same way, except that it may succeed without
 * samples, which the first use then has to make.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <new>

#include "engine/geometry/path.h"
#include "tests/engine/core/math/near.h"
#include "tests/engine/geometry/stored_level.h"

namespace {

// Set just before the work under test and put back to -1 right after it, so that the test
// framework and the checks themselves do not run out.
int allocationsLeft = -1;  // without end below 0

void* Allocate(size_t size) {
  if (allocationsLeft == 0) return nullptr;
  if (allocationsLeft > 0) --allocationsLeft;
  // malloc may answer a request for 0 bytes with null, which would look like a lack of memory.
  return std::malloc(size ? size : 1);
}

}  // namespace

// The replaced forms belong together: what comes from malloc here has to go back through free in
// each delete below.
void* operator new(size_t size) {
  if (void* memory = Allocate(size)) return memory;
  throw std::bad_alloc();
}
void* operator new(size_t size, const std::nothrow_t&) noexcept {
  return Allocate(size);
}
void operator delete(void* memory) noexcept {
  std::free(memory);
}
void operator delete(void* memory, size_t) noexcept {
  std::free(memory);
}
void operator delete(void* memory, const std::nothrow_t&) noexcept {
  std::free(memory);
}

namespace QV::Testing {
namespace {

// Runs out of memory at each allocation in turn, until the work needs no more.
template <typename Prepare, typename Work, typename Check>
void FailEachAllocation(Prepare prepare, Work work, Check check) {
  // Starting with the failure makes the loop run at least once. Any other result ends it, and the
  // check behind the loop then demands that this was QV_S_OK.
  Result result = QV_E_OUTOFMEMORY;
  for (int allocations = 0; result == QV_E_OUTOFMEMORY; ++allocations) {
    SCOPED_TRACE(allocations);
    // Each attempt gets a new object, made with full memory, so no damage from an earlier attempt
    // can hide or cause a failure.
    auto object = prepare();
    allocationsLeft = allocations;
    EXPECT_NO_THROW(result = work(*object));
    allocationsLeft = -1;
    check(*object);
  }
  EXPECT_EQ(result, QV_S_OK);
}

CPointer<CPath> MakeBend(EPathType type) {
  const auto path = MakeObject<CPath>();
  path->PathType = type;
  path->CtrlXYZ = {{0, 0, 0}, {300, 0, 0}, {300, 300, 0}};
  path->CtrlUp.resize(3);
  return path;
}

// Where it answers at all, it answers for the whole of its present curve.
void ExpectWhole(const CPath& path) {
  CVector3<float> point, direction;
  CQuaternion up;
  // A refusal is acceptable here. Old samples combined with new control points are not: they would
  // end at {300, 300, 0} instead of {900, 300, 0}.
  if (path.EvaluateWorld(1, point, direction, up).Ok()) {
    EXPECT_THAT(point, Near(path.CtrlXYZ.back(), 0.01f));
  }
  EXPECT_EQ(path.LineXYZ.size(), path.Length.size());
}

class PathWithLittleMemory : public testing::TestWithParam<EPathType> {};

TEST_P(PathWithLittleMemory, HasAllOfItsSamplesOrNone) {
  const auto longer = MakeBend(GetParam());
  longer->CtrlXYZ.push_back({900, 300, 0});
  ASSERT_EQ(longer->Update(), QV_S_OK);
  const auto makeReady = [&] {
    const auto path = MakeBend(GetParam());
    EXPECT_EQ(path->Update(), QV_S_OK);
    return path;
  };
  FailEachAllocation(
      [&] {
        const auto path = makeReady();
        path->CtrlXYZ = longer->CtrlXYZ;
        return path;
      },
      [](CPath& path) { return path.Update(3); },
      [&](CPath& path) {
        ExpectWhole(path);
        EXPECT_EQ(path.CtrlDir.size(), path.CtrlAtLength.size());
        // With memory back, the same partial update must give the full curve, although the failed
        // one may have left no samples for the points before index 3.
        EXPECT_EQ(path.Update(3), QV_S_OK);
        EXPECT_EQ(path.LineXYZ, longer->LineXYZ);
      });
  FailEachAllocation(
      makeReady,
      [&](CPath& path) {
        ReleaseList released;
        return longer->AssignTo(&path, released);
      },
      ExpectWhole);
}

INSTANTIATE_TEST_SUITE_P(, PathWithLittleMemory, testing::Values(EPathType::PT_Linear, EPathType::PT_Spline));

TEST(LoadedPath, MakesItsSamplesOnceThereIsMemory) {
  ByteWriter old;  // its ups take the samples to convert them
  old << 1 << 2 << 2 << CVector3<float>{0, 0, 0} << CVector3<float>{0, 9, 0} << 1
      << CQuaternion{0.6f, 0.8f, 0, 0} << 1 << false << 50.0f << CVector3<float>{} << false;
  const Bytes file = FileWithLevel<CPath>(38, old);
  // Loaded without a limit, as the reference for converted ups and lengths.
  const CPointer<CPath> expected = LoadRoot<CPath>(file);
  ASSERT_TRUE(expected);
  bool isSampled = false;
  for (int allocations = 0; !isSampled; ++allocations) {
    SCOPED_TRACE(allocations);
    CStream stream;
    allocationsLeft = allocations;
    const Result result = Load(stream, file);
    allocationsLeft = -1;
    // With too few allocations the load itself fails. With some more it succeeds but may lack the
    // samples, which is the case of interest.
    if (result.Failed()) continue;
    auto& path = dynamic_cast<CPath&>(*stream.GetRoot(0));
    // Read before ApplyControls, which would make the samples and end the loop too early.
    isSampled = !path.Length.empty();
    EXPECT_EQ(path.ApplyControls(0), QV_S_OK);
    EXPECT_EQ(path.CtrlUp, expected->CtrlUp);
    EXPECT_EQ(path.Length, expected->Length);
  }
}

}  // namespace
}  // namespace QV::Testing
