#pragma once
#include "app/making/library/AssetCards.h"

namespace Quelt::UI {

// Carries a file or folder to another folder: what follows the pointer, the bar of folders that rises meanwhile, and
// what a place does with what is let go over it.
class AssetCarry final : public Component {
 public:
  static constexpr size_t DropRows = 3;
  Ref<ScrollView> scroll;
  std::function<std::string()> parent;  // where a new folder comes

  void Begin(QueltAssetCard& card, PointerEvent& event);
  void Move(PointerEvent& event);
  void End();   // lets it go over what is below
  void Drop();  // where it was
  bool Carrying() const { return bool(ghost_); }
  bool Carries(const AssetEntry& entry) const { return ghost_ && entry == carried_; }
  bool Allowed() const { return allowed_; }
  static bool Accepts(const AssetEntry& carried, const QueltAssetDrop& target);

  static void MakeDrop(Node& place, Image& plate, Image& edge, const std::function<void(QueltAssetDrop&)>& fill);
  void OnLateFrame() override;
  void OnDisable() override { Drop(); }

 private:
  struct Target {
    std::string words;
    std::string_view icon;
    Color tint;
    std::function<void(QueltAssetDrop&)> fill;
  };
  std::vector<Target> Targets() const;
  void ShowBar();
  Box& AddRow();
  Box& AddTarget(Node& row, const Target& target);
  void MakeGhost(QueltAssetCard& card);
  void Aim();
  void Mark(QueltAssetDrop* target, bool on);
  void AutoScroll();

  AssetEntry carried_;
  Ref<QueltAssetCard> card_;
  Ref<Box> ghost_, bar_;
  Ref<QueltAssetDrop> hovering_;
  bool allowed_ = false;
  Vector2 pointer_;
};

}  // namespace Quelt::UI
