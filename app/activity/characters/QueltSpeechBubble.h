#pragma once
#include "app/interface/notices/ScreenCard.h"
#include "app/interface/widgets/PlateTail.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

class QueltCharacter;

// What somebody says, with their name, above their head, or beside it where cards of the screen would cover it. Where
// there is no room, or the player looks elsewhere, it becomes a subtitle. Long texts turn their pages by themselves.
class QueltSpeechBubble final : public Component {
 public:
  static constexpr float Unit = 0.025f;  // metres for a unit of the interface, from as far as one reads it well
  static constexpr float ReadingDistance = 3, MaxWidth = 60, Pad = 3;
  struct Page {
    std::string text;
    float seconds = 3;
  };
  // In place of what it says now. `height`: of its lower edge above the node, in metres.
  static void Show(Node& over, std::vector<Page> pages, float seconds, float height);
  static void Hide(const Node& over);
  static bool IsOver(const Node& body);
  static bool Names(const QueltCharacter& character);       // it is seen there, with the name in it
  static bool IsReadable(const QueltCharacter& character);  // the same, with all its words
  bool IsShown() const { return node().shown(); }

  void OnLateFrame() override;
  void OnDisable() override { ShowSubtitle(false); }

 private:
  static QueltSpeechBubble& On(Node& over);
  void Build();
  void ShowPage();
  void Place();
  Vector3 Top() const;  // of who speaks, as they are drawn
  bool NeedsSubtitle() const;
  bool IsOutOfFilm() const;
  void ShowSubtitle(bool shown);
  Ref<Image> plate_;
  Ref<UI::PlateTail> tail_;
  Ref<Label> words_, counter_, name_;
  Ref<UI::ScreenCard> subtitle_;
  Live<std::vector<Page>> pages_;
  size_t page_ = 0;
  double until_ = 0, turns_ = 0, nextRead_ = 0;
  float height_ = 0;
};

}  // namespace Quelt::Creator
