#pragma once

#include "engine/core/spatial/node.h"
#include "engine/core/stream.h"

// Each adds its subject to the scene, where it finds what the earlier ones have made by name.
namespace QV::Sample {

void AddProps(CNode& scene);
void AddCharacter(CNode& scene);
void AddStage(CNode& scene);
void AddFigure(CNode& scene);
void AddEffects(CNode& scene);
void AddTrees(CNode& scene);
void AddRecords(CNode& scene, CStream& content);

// What the other revision lacks: each has its own, in newer/ and older/.
void AddOwnSubjects(CNode& scene, CStream& content);

// The newer revision's.
void AddFace(CNode& scene);
void AddFigureRig(CNode& scene);
void AddPhysics(CNode& scene);
void AddCharacterRecords(CNode& scene);
void AddProjectRecords(CNode& scene, CStream& content);

}  // namespace QV::Sample
