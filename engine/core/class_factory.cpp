#include "engine/core/class_factory.h"

namespace QV {

ClassFactoryMap& GetClassFactoryMap() {
  static ClassFactoryMap map;
  return map;
}

}  // namespace QV
