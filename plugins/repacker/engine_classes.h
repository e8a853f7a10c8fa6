#pragma once

namespace QV {

// Every class that the products store. Each plug-in has its own list,
void RegisterEngineClasses();

// which begins with the families that both revisions have.
void RegisterSharedClasses();

}  // namespace QV
