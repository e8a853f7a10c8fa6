/*
 * Declares the builders of random scenes and lists them in tables, from which MakeRandomScene
 * makes a scene by family and seed. A builder adds its objects to the scene it is given and takes
 * every choice from the dice, so it must not keep a reference to them.
 */
#pragma once

#include <string>

#include "tests/system/random/dice.h"

// Small scenes, each with the controls of one family.
namespace QV::Testing {

void AddMoving(CNode& scene, Dice& dice);
void AddMovingSteadily(CNode& scene, Dice& dice);
void AddMovingInSelectors(CNode& scene, Dice& dice);
void AddLights(CNode& scene, Dice& dice);
void AddCameras(CNode& scene, Dice& dice);
void AddMaterial(CNode& scene, Dice& dice);
void AddMaterialAndTextureMap(CNode& scene, Dice& dice);
void AddVideos(CNode& scene, Dice& dice);
void AddStyles(CNode& scene, Dice& dice);
void AddDeforming(CNode& scene, Dice& dice);
void AddSelecting(CNode& scene, Dice& dice);

void AddMorpher(CTriMesh& mesh, Dice& dice);  // only the newer revision has it

// An entry may leave out the last member, which is then false.
struct RandomFamily {
  const char* name;
  void (*add)(CNode& scene, Dice& dice);
  bool changesOrder = false;  // objects come to follow others
};

// Steady scenes leave the flag off, since what an object follows there is settled from the start.
// A new builder runs only once it has an entry here.
inline constexpr RandomFamily RANDOM_FAMILIES[] = {
    {"moving", AddMoving, true},
    {"moving_in_selectors", AddMovingInSelectors, true},
    {"moving_steadily", AddMovingSteadily},
    {"selecting", AddSelecting},
    {"deforming", AddDeforming},
    {"materials", AddMaterialAndTextureMap},
    {"lights", AddLights},
    {"cameras", AddCameras},
    {"videos", AddVideos},
    {"styles", AddStyles},
};

// Those that can be made with `goesOn`.
inline constexpr RandomFamily GOING_ON_FAMILIES[] = {
    {"materials", AddMaterial}, {"lights", AddLights}, {"cameras", AddCameras},
    {"videos", AddVideos},      {"styles", AddStyles},
};

// Fresh dice for each call: the same family, seed and flag give the same scene, whatever was made
// before.
inline CPointer<CNode> MakeRandomScene(const RandomFamily& family, uint32_t seed, bool goesOn = false) {
  const auto scene = MakeObject<CNode>();
  Sample::Place(*scene, u"Scene");
  Dice dice(seed, goesOn);
  family.add(*scene, dice);
  return scene;
}

}  // namespace QV::Testing
