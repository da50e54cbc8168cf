#pragma once
#include "app/making/inspector/SelectionRows.h"
#include "app/making/panels/InspectorTab.h"

namespace Quelt::Creator {

// A page of the object panel that is made of such rows. What is selected and has the same page goes along.
class PropertyTab : public InspectorTab, protected SelectionRows {
 public:
  void Build(Node& page, RuntimeMadeObject& object) final {
    Begin(page, object, [this, said = Said(object)](const RuntimeMadeObject& other) {
      return Applies(other) && Said(other) == said;
    });
    AddRows();
    Fill();
  }
  void Tick(RuntimeMadeObject& object) override { Fill(); }

 protected:
  virtual void AddRows() = 0;
};

}  // namespace Quelt::Creator
