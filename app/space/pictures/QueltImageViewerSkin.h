#pragma once
#include "app/interface/kit/LocalizedText.h"
#include "app/space/pictures/ViewImageOnClickManager.h"

namespace Quelt::UI {

class QueltTheme;

// Makes of the picture viewer's plain panel a card over a dimmed room: caption, picture, and buttons for the zoom.
class QueltImageViewerSkin {
 public:
  static constexpr std::string_view CardName = "QueltViewerCard";
  static constexpr float WidthShare = 0.74f, HeightShare = 0.84f, HeadHeight = 56, FootHeight = 54;
  static constexpr int Above = 30000;
  static void Apply(ViewImageOnClickManager* viewer);
  // Its foot is being built: others may put their own things there, in this scale.
  static inline PerRun<Event<Node&, const QueltTheme&, float>> FootBegun;
};

// Keeps the card at its share of the screen.
class QueltViewerFit final : public Component {
 public:
  float widthShare = QueltImageViewerSkin::WidthShare, heightShare = QueltImageViewerSkin::HeightShare;
  void OnEnable() override { OnFrame(); }
  void OnFrame() override;
};

// The caption, or the word for any picture.
class QueltViewerTitle final : public Component {
 public:
  Ref<ViewImageOnClickManager> viewer;
  Ref<Label> title;
  void OnEnable() override;
  void OnDisable() override;

 private:
  void Show();
};

class QueltViewerReadout final : public Component {
 public:
  Ref<ViewImageOnClickManager> viewer;
  Ref<Label> readout;
  void OnFrame() override;

 private:
  int shown_ = -1;  // per cent
};

}  // namespace Quelt::UI
