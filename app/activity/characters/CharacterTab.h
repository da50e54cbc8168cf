#pragma once
#include "app/activity/characters/QueltCharacter.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/inspector/SelectionRows.h"
#include "app/making/panels/FeatureTab.h"

namespace Quelt::Creator {

// Where a creator says what a character does in this scene: its name, where it begins, how it stands, and what it does
// by itself.
class CharacterTab final : public FeatureTab<QueltCharacter> {
 public:
  CharacterTab() : FeatureTab(CharacterPlacement::Block, "characters.tab.character") {}
  bool OpensFirst(const RuntimeMadeObject&) const override { return true; }
  bool HidesPhysics(const RuntimeMadeObject&) const override { return true; }
  std::string Said(const RuntimeMadeObject& object) const override;
  void Tick(RuntimeMadeObject& object) override;

 protected:
  void Show(Node& page, QueltCharacter& character) override;

 private:
  template <class F>
  void Change(F change, bool rebuild = false);
  void Rename(const std::string& typed);
  void AddHead(Node& page);
  void AddEdit(Node& row);
  void AddDialogue(Node& page);
  void AddVersion(Node& page);
  void AddPlace(Node& page);
  void AddPose(Node& page);
  void AddIdle(Node& page);
  void AddWander(Node& page);
  void AddTry(Node& page);
  Task<> StartAt(Ref<RuntimeMadeObject> element, std::string id);  // a point; empty: where it stands
  static Task<> MoveHere(Ref<RuntimeMadeObject> element);          // and it looks at who moved it
  static std::vector<const QueltPoint*> Points();                  // by name
  SelectionRows rows_;
  Ref<Label> facing_;
  std::string tryPoint_;  // where a walk is tried: an id
};

}  // namespace Quelt::Creator
