#pragma once
#include <array>

#include "app/interface/widgets/PlateTail.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

class QueltCharacter;

// The speech bubble over the head of a character in a dialogue: its name, a page of the words, letter by letter, and
// how many pages there are. Each body has one, which is used again for every line.
class DialogueBubble final : public Component {
 public:
  static constexpr float Unit = 0.0025f;  // metres for a unit of the interface, from near
  static constexpr float MaxWidth = 440, Pad = 18;
  struct Words {
    std::string who;
    Color colour;
    std::vector<std::string> pages;
    std::vector<float> pageSeconds;  // empty: each as long as one reads it
    float height = 0;                // metres above the body's feet
    float seconds = 0;               // of the voice
    bool voiced = false;
    bool turnsItself = false;  // to the next page, when the time of one is over
  };
  static DialogueBubble& Show(Node& over, Words words);
  static DialogueBubble* On(const Node& over);  // none: it never said anything
  static void Hide(const Node& over);
  static bool IsOver(const QueltCharacter& character);  // is seen there, and names it

  void ShowPage(int page);
  bool IsShown() const { return node().shown(); }
  // Whether whoever looks from here can read it: it is in view, near enough, and nothing stands before it.
  bool IsReadable() const;
  void BecomeSubtitle(bool is) const;  // somebody shows its words elsewhere: it isn't drawn

  void OnLateFrame() override;

 private:
  void Build();
  void LayOut(const std::string& page);
  void FaceViewer();
  Ref<Image> card_;
  Ref<UI::PlateTail> tail_;
  Ref<Label> name_, text_, count_;
  std::array<Ref<Image>, 3> bars_;
  Live<Words> words_;
  int page_ = 0, letters_ = 0;
  double shownAt_ = 0, pageEnds_ = 0, voiceUntil_ = 0;
  float revealFor_ = 0;
};

}  // namespace Quelt::Creator
