#pragma once
#include <optional>

#include "app/activity/stage/PresentBlock.h"
#include "base/Only.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Component.h"

namespace Quelt::UI {
class QueltButton;
class ScreenCard;
}  // namespace Quelt::UI

namespace Quelt::Creator {

// What films, scripts and editors show over the view of this device: title cards, subtitles, a fade, bars above and
// below, and the ways to skip. In a headset it floats before the eyes.
//
//   PresentStage::Get().ShowCard(card, card.seconds);
//   PresentStage::Get().Fade({0, 0, 0, 1}, 1, true);
//
// Who needs the screen for itself holds a `Quiet(ScreenPlaces::AllOfPlay)` as long as that lasts.
class PresentStage final : public Component {
 public:
  static constexpr int Order = 28500;
  static constexpr float FollowAway = 2.2f, FollowScale = 0.0012f;  // metres in a headset, and for each unit there
  static PresentStage& Get();                                       // made when it is first needed
  static bool Exists();

  // ---- cards. While a dialog holds the player, a card steps aside, and its time stands still.
  // Answers its number, by which it can be hidden without hiding the next one.
  int ShowCard(const CardDef& card, float seconds, bool untilClicked = false, Action<> clicked = {});
  void HideCard();
  void HideCard(int number);
  static bool HasScreen();    // a card has all of it now
  static bool TakesClicks();  // and they don't reach the world
  bool WaitingForClick() const;
  void Click();                                      // by the player, on the card
  static void Art(Node& root, const CardDef& card);  // draws it into a box of a screen's shape, for previews too
  static void PlayCue(const std::string& link);      // a short sound, beside others

  // ---- words that are said
  void Subtitle(std::string_view who, Color colour, std::string_view words, float seconds);
  void ClearSubtitle();
  static Image& SubtitlePlate(Node& parent, Padding around);  // a column for the words, dark behind them
  static constexpr float BarShare = 0.11f;                    // of the height: each black bar of a film
  static constexpr Color SubtitleGround{0, 0, 0, 0.62f};      // where no bar is behind it

  // ---- a colour over the whole view: 0 is clear, 1 covers it
  void Fade(Color colour, float seconds, bool towards);
  void FadeNow(Color colour, float amount);
  float Current() const;
  bool Faded() const { return Current() > 0.98f; }
  void Lift();  // a fade that nobody would end any more

  // ---- around a film
  void Letterbox(bool on);  // they slide; until they are away, nothing else shows between them
  void LetterboxNow(bool on);
  void SkipHint(std::string_view words, float held = 0);    // held: how full its ring is, 0 to 1. No words: none
  void SkipButton(std::string_view words, Action<> press);  // no action: none
  void Note(std::string_view words);
  void OnLayer(uint8_t layer);  // on which cameras see it in a headset
  Canvas& canvas() const { return *canvas_; }

  void OnLateFrame() override;

 private:
  void Build();
  void BuildSubtitle();
  void ShowPage();
  void TurnPage();
  void FitPage();
  bool CutToLines(float width);
  bool HasSubtitle() const;
  void BuildSkip();
  void BuildVeil();
  void KeepOrder();
  void MoveCard(float step);
  void MoveSubtitle(float step);
  bool SubtitleFits();
  bool FitsInBar(float less = 0) const;  // less: units that it will be lower
  void ShowFade(float amount);
  void Follow(float step);
  static bool WindowUp();

  Ref<Canvas> canvas_, veilCanvas_;
  Ref<Image> fade_, veil_, skipRing_;
  Ref<Box> barTop_, barBottom_, cardRoot_, subtitle_, skip_, skipPlate_, note_;
  Ref<Group> cardGroup_, subtitleGroup_;
  Ref<Label> subtitleWho_, subtitleWords_, skipWords_, noteWords_;
  Color whoColour_{1, 1, 1, 1};  // in films
  Ref<UI::ScreenCard> told_;     // the subtitle while people play
  Ref<UI::QueltButton> skipButton_;
  Action<> skipPressed_;

  struct {
    Color colour{0, 0, 0, 1};
    float from = 0, to = 0, length = 0;
    double start = 0, lastWhite = -10;
  } veiled_;
  struct {
    int number = 0;
    double until = -1, shownAt = 0;  // -1: none; endless while it waits for a click
    bool waits = false, alone = false;
    Action<> clicked;
  } card_;
  Live<std::optional<Quiet>> quiet_, betweenBars_;
  struct {
    std::vector<std::string> words;
    size_t now = 0;
    double turnsAt = 0, perLetter = 0;  // seconds
  } pages_;
  double subtitleUntil_ = -1;
  float bars_ = 0;
  bool barsWanted_ = false, placed_ = false, edited_ = false;
};

}  // namespace Quelt::Creator
