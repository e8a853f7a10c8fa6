#pragma once

namespace QV {

// Every class that the products store.
void RegisterEngineClasses();

}  // namespace QV
