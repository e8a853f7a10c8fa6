/*
 * Puts particle geometry through sizing, time steps, copying and loading, and watches that the
 * particles, their world positions and the vertices of their geometry data stay equal in number.
 * The first tests work on pools held in memory; the later ones use pools that are deferred, which
 * have a quantity but get their memory at the first ApplyControls. Those send objects through a
 * save and a load, where the outcome depends on whether the file also holds the vertices and on
 * what other particles in the same load ask for.
 */
#include "engine/geometry/particles.h"

#include <gtest/gtest.h>

#include "engine/core/spatial/node.h"
#include "tests/engine/geometry/stored_level.h"

namespace QV::Testing {
namespace {

// The geometry data has to be set first: without it, SetMaxQuantity refuses a quantity above zero
// with QV_E_INVALIDARG, as SizesItsPool shows.
CPointer<CParticles> MakeParticles(int32_t quantity) {
  CPointer<CParticles> particles = MakeObject<CParticles>();
  EXPECT_EQ(particles->SetSingleGeometryData(MakeObject<CGeometryData>()), QV_S_OK);
  EXPECT_EQ(particles->SetMaxQuantity(quantity), QV_S_OK);
  return particles;
}

void ExpectQuantity(const CParticles& particles, size_t quantity) {
  EXPECT_EQ(particles.Particles.size(), quantity);
  EXPECT_EQ(particles.WorldXYZ.size(), quantity);
  EXPECT_EQ(particles.GeometryDataList[0]->XYZ.size(), quantity);
  EXPECT_EQ(particles.LiveQuantity, 0);
}

TEST(Particles, SizesItsPool) {
  const CPointer<CParticles> particles = MakeParticles(50);
  ExpectQuantity(*particles, 50);
  ExpectQuantity(*SaveAndLoad<CParticles>(particles), 50);

  // A live count above zero lets the last check see that a successful resize resets it. The two
  // refused calls must leave the quantity at 50, while zero is accepted even without geometry
  // data, as there are no vertices to size.
  particles->LiveQuantity = 3;
  particles->GeometryDataList.clear();
  EXPECT_EQ(particles->SetMaxQuantity(60), QV_E_INVALIDARG);
  EXPECT_EQ(particles->SetMaxQuantity(-1), QV_E_INVALIDARG);
  EXPECT_EQ(particles->GetMaxQuantity(), 50);
  EXPECT_EQ(particles->SetMaxQuantity(0), QV_S_OK);
  EXPECT_EQ(particles->GetMaxQuantity(), 0);
  EXPECT_EQ(particles->LiveQuantity, 0);
}

TEST(Particles, StartsAfreshAtTimeZero) {
  const CPointer<CParticles> particles = MakeParticles(2);
  // The values differ so that the checks can tell the fields apart: 5 is LeftLife and 6 is Angle.
  particles->Particles[1] = {{1, 2, 3}, 4, 5, 6, {1, 1, 1, 1}, {7, 7, 7}, {8, 8, 8}, 9, 10, 11};
  EXPECT_EQ(particles->ApplyControls(1), QV_S_OK);
  EXPECT_EQ(particles->Particles[1].LeftLife, 5);
  // Time zero clears life, gravity and speed but keeps size and angle. The call with time 1 before
  // it shows that other times leave the particle as it is.
  EXPECT_EQ(particles->ApplyControls(0), QV_S_OK);
  const CParticle& particle = particles->Particles[1];
  EXPECT_EQ(particle.LeftLife + particle.TotalLife + particle.AccGravity + particle.PointLinearSpeed.x, 0);
  EXPECT_EQ(particle.Size, (CVector3<float>{1, 2, 3}));
  EXPECT_EQ(particle.Angle, 6);
  EXPECT_EQ(particle.Color, CColor::WHITE);
  EXPECT_TRUE(particles->WorldXYZUpdated && particles->NormalUpdated);
}

TEST(Particles, CopiesItsSettingsAndClonesItsPool) {
  const CPointer<CParticles> particles = MakeParticles(5);
  particles->LiveQuantity = 2;
  particles->Particles[0].LeftLife = 1;
  particles->Softness = 7;
  particles->EmitterWorldPos = {1, 2, 3};
  CPointer<CBase> copy, clone;
  PointerMap map;
  ASSERT_EQ(particles->CreateCopy(copy), QV_S_OK);
  // A copy takes over settings such as Softness but starts with an empty pool, and such an object
  // must still survive a save and a load.
  EXPECT_EQ(static_cast<CParticles&>(*copy).GetMaxQuantity(), 0);
  EXPECT_EQ(static_cast<CParticles&>(*copy).Softness, 7);
  EXPECT_TRUE(SaveAndLoad<CBase>(copy));

  ASSERT_EQ(particles->CloneWithMap(clone, map), QV_S_OK);
  ExpectQuantity(static_cast<CParticles&>(*clone), 5);
  // The clone gets a pool of the same size with fresh particles, so neither the LeftLife of 1 nor
  // the live count of 2 carries over.
  EXPECT_EQ(static_cast<CParticles&>(*clone).Particles[0].LeftLife, 0);

  const CPointer<CParticles> target = MakeParticles(9);
  // Eight live particles would exceed the five that the assignment leaves room for, so the live
  // count has to be reset along with the pool.
  target->LiveQuantity = 8;
  ReleaseList released;
  EXPECT_EQ(particles->AssignTo(target, released), QV_S_OK);
  ExpectQuantity(*target, 5);
  EXPECT_EQ(target->EmitterWorldPos, (CVector3<float>{}));
}

TEST(Particles, LoadsOldLayouts) {
  // The level holds the layout's two version numbers, the quantity and the blend mode; minor 1
  // adds the facing mode and minor 2 the softness. For minor 0 the load must therefore fill in
  // EFaceCam and a softness of 0.
  for (int minor = 0; minor <= 2; ++minor) {
    ByteWriter level;
    level << 2 << minor << 0 << 2;
    if (minor >= 1) level << 1;
    if (minor >= 2) level << 6;
    const CPointer<CParticles> particles = LoadLevel<CParticles>(24, level);
    ASSERT_TRUE(particles) << minor;
    EXPECT_EQ(particles->BlendMode, EParticleBlendMode::ESubtractive);
    EXPECT_EQ(particles->FaceToMode, minor ? EParticleFaceToMode::EVertical : EParticleFaceToMode::EFaceCam);
    EXPECT_EQ(particles->Softness, minor == 2 ? 6 : 0);
  }
  for (const int32_t quantity : {-1, 2'000'000'000}) {
    ByteWriter level;
    level << 2 << 2 << quantity << 0 << 0 << 0;
    EXPECT_FALSE(LoadLevel<CParticles>(24, level));
  }
}

TEST(Particles, AreMadeOnFirstUseWhereTheFileHasTheirVertices) {
  for (const int32_t quantity : {100'000, 1 << 24, INT32_MAX}) {
    const CPointer<CParticles> source = MakeParticles(100'000);
    source->GeometryDataList[0]->XYZ[7] = {1, 2, 3};
    // The pool now claims this quantity while the geometry data keeps its 100,000 vertices, so the
    // two agree in the first round and differ in the others.
    source->Particles.Defer(static_cast<size_t>(quantity));
    PointerMap map;
    CPointer<CBase> clone;
    // A load, a clone and a second load follow each other without any use of the pool, and the
    // claimed quantity must outlast all three without being allocated.
    ASSERT_EQ(SaveAndLoad<CParticles>(source)->CloneWithMap(clone, map), QV_S_OK);
    const CPointer<CParticles> particles = LoadRoot<CParticles>(SaveRoot(clone));
    EXPECT_EQ(particles->GetMaxQuantity(), quantity);
    EXPECT_EQ(particles->GeometryDataList[0]->XYZ[7], CVector3<float>());
    EXPECT_TRUE(particles->Particles.IsDeferred() && particles->WorldXYZ.IsDeferred());
    // The first use makes the pool. Where that fails, the pool stays deferred and keeps its
    // quantity instead of being left half made.
    EXPECT_EQ(particles->ApplyControls(0), quantity == 100'000 ? QV_S_OK : QV_E_OUTOFMEMORY);
    EXPECT_EQ(particles->Particles.IsDeferred(), quantity != 100'000);
  }
}

TEST(Particles, WithoutTheirVerticesInTheFileAreLimitedForTheWholeLoad) {
  const auto root = MakeObject<CNode>();
  for (int i = 0; i < 20; ++i) {
    const CPointer<CParticles> particles = MakeParticles(0);
    // These twenty claim 65,536 particles each, 1,310,720 together, with no vertices in the file
    // to back them. The particles added after the loop have theirs.
    particles->Particles.Defer(65'536);
    ASSERT_EQ(root->AddChild(particles), QV_S_OK);
  }
  ASSERT_EQ(root->AddChild(MakeParticles(65'536)), QV_S_OK);
  const CPointer<CNode> loaded = SaveAndLoad<CNode>(root);
  ASSERT_TRUE(loaded);
  EXPECT_EQ(loaded->GetChild(0)->ApplyControls(0), QV_S_OK);
  // Children 1 to 18 have not been evaluated, so this refusal does not come from memory they took:
  // the load itself has shared out what such pools may have.
  EXPECT_EQ(loaded->GetChild(19)->ApplyControls(0), QV_E_OUTOFMEMORY);
  EXPECT_EQ(loaded->GetChild(20)->ApplyControls(0), QV_S_OK);

  ReleaseList released;
  // Assigning from particles backed by vertices replaces the refused pool, after which the same
  // child can be evaluated.
  ASSERT_EQ(loaded->GetChild(20)->AssignTo(loaded->GetChild(19), released), QV_S_OK);
  EXPECT_EQ(loaded->GetChild(19)->ApplyControls(0), QV_S_OK);
}

TEST(Particles, EvaluateAfterALoadHoweverTheirSharedVerticesWereSized) {
  const auto root = MakeObject<CNode>();
  const auto data = MakeObject<CGeometryData>();
  // Each SetMaxQuantity resizes the one shared vertex array. The last round, with i at 0, leaves
  // it at 100 vertices while the other hundred particles hold 10,000, and puts that small one in
  // front. The alternating ends mix the order in which the file lists the rest.
  for (int i = 100; i >= 0; --i) {
    const auto particles = MakeObject<CParticles>();
    ASSERT_EQ(particles->SetSingleGeometryData(data), QV_S_OK);
    ASSERT_EQ(particles->SetMaxQuantity(i ? 10'000 : 100), QV_S_OK);
    ASSERT_EQ(i % 2 ? root->AddChild(particles) : root->InsertChild(0, particles), QV_S_OK);
  }
  PointerMap map;
  CPointer<CBase> clone;
  ASSERT_EQ(root->CloneWithMap(clone, map), QV_S_OK);
  for (CBase* saved : {clone.Get(), static_cast<CBase*>(root)}) {
    const CPointer<CNode> loaded = LoadRoot<CNode>(SaveRoot(saved));
    ASSERT_TRUE(loaded);
    for (CSpatial* particles : loaded->Children) ASSERT_EQ(particles->ApplyControls(0), QV_S_OK);
  }
}

}  // namespace
}  // namespace QV::Testing
