#pragma once

#include "engine/core/spatial/node.h"
#include "engine/core/stream.h"

// One second of a small film, as a product would save it. The engine's classes have to be registered; a step
// that fails throws.
namespace QV::Sample {

// Made of all the classes that both revisions have.
CPointer<CNode> MakeSharedScene();

// A file with every class of this revision: a thumbnail, records, and the scene as the only root.
void FillContent(CStream& content);

}  // namespace QV::Sample
