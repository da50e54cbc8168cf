#pragma once
#include "app/blocks/workspace/canvas/StandardFields.h"
#include "app/making/editing/marks/EditPointerClaims.h"
#include "base/Only.h"

// Lets a person point at the thing that a block is about, or that a tool asks for. The editor of scripts steps aside
// meanwhile, what can be chosen is marked, and one flies through the space as while editing it.
class ObjectPickerMode final : public Component, public Quelt::Editing::IEditPointerClaim {
 public:
  static inline Only<ObjectPickerMode> Instance;
  static bool IsPicking() { return bool(Instance); }
  struct Thing {
    Ref<Node> node;
    std::string value;  // that the block keeps
  };
  struct Question {
    std::vector<Thing> things;
    std::string lineKey = "flow.pick";
    Action<const Thing&> chosen;
    Action<> ended = {};  // in any case, and before `chosen`
  };
  static void EnterPickerMode(const ChoiceField& field);
  static void Ask(Question question);
  void Cancel();

  static bool IsWanted(Vector2 pixel);  // a thing that can be chosen is seen there

  bool TryPress(Vector2 point, const Camera& view) override;
  void Drag(Vector2 point, const Camera& view) override;
  void Release(bool completed) override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  void Begin(Question question);
  void BuildBanner();
  const Thing* At(Vector2 pixel) const;

  Question question_;
  std::vector<Ref<Node>> cages_;
  Ref<Node> banner_;
  void Choose(Vector2 pixel);
  void ReadTap();
  bool edits_ = false;  // phones don't
  bool restoreEditMode_ = false, moved_ = false;
  Vector2 pressed_;
  struct Look {  // the last one for the cursor
    Vector2 pixel;
    double at = -1;
    bool wanted = false;
  } look_;
};

// Where a block names a thing of the space: from a list, or by pointing at it.
class ThingField final : public ChoiceField {
 public:
  using ChoiceField::ChoiceField;
  static bool Suits(const BlockDefinition& block, const ParameterDefinition& asked);
  std::string First() const override;
  std::string_view Beside() const override { return "colorize"; }
  void PressBeside() override { ObjectPickerMode::EnterPickerMode(*this); }
};
