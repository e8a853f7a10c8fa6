#pragma once

#include "engine/core/animation/tamor.h"

namespace QV {

// What gives a surface its look. The host prepares its own state from it and says so with Validate; whoever
// changes values afterwards calls Invalidate.
class CMaterialBase : public Stored<CMaterialBase, CTamor, "CMaterialBase", 2, 0> {
 public:
  void TransferFields(Record&) override {}

  virtual void Invalidate() = 0;
  virtual void Validate() = 0;
  virtual bool IsValid() const = 0;
};

// The base of textures, from which the host prepares nothing.
class CTexture : public Stored<CTexture, CMaterialBase, "CTexture", 2, 0> {
 public:
  void TransferFields(Record& record) override;

  void Invalidate() override {}
  void Validate() override {}
  bool IsValid() const override { return true; }
};

class CMaterial : public Stored<CMaterial, CMaterialBase, "CMaterial", 2, 0> {
 public:
  void TransferFields(Record&) override {}
};

// The base of materials with values of their own.
class CSurfaceMaterial : public CMaterial {
 public:
  Unassigned<bool> Valid = false;  // the host's state is up to date

  void Invalidate() override { Valid = false; }
  void Validate() override { Valid = true; }
  bool IsValid() const override { return Valid; }
};

}  // namespace QV
