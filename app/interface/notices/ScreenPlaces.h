#pragma once
#include <array>
#include <optional>

#include "app/interface/notices/ScreenCard.h"
#include "app/interface/notices/ScreenPieces.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"

namespace Quelt::UI {

// The ranks that stand here order the cards of a place. Where there is no room for all, the highest goes first.
enum class ScreenPlace : uint8_t {
  Left,          // the task (0), zones (10)
  Right,         // hunts (0), gauges (10)
  RightAlone,    // history, calculator, invitation: one at a time, the newest, and nothing else at the right
  Scores,        // pills between the bars at the top
  Bottom,        // "Stand up" (0), keys (10)
  Bag,           // below them; phones have it beside the thumb
  Conversation,  // what is said (0), "Continue" or the replies (10)
  Narration,     // stands there too, and waits until nobody talks
  News,          // use ScreenNews: it shows one at a time
  Count
};

// The places of cards on the screen of people who play: how wide they may be, their order, and what gives way to what.
// Features hand in a card and its rank; they never set a position themselves:
//
//   ScreenCard& card = ScreenPlaces::Add(ScreenPlace::Right, "HiddenStars");
//   Factory::Text(card.body(), "Title", TextRole::BodyStrong, "hunts.stars");
//   card.SetShort("search", "3 / 8");
//
// Cards end with the scene at the latest. In a headset, news have a canvas of their own, "QueltNews": it floats before
// the eyes while the panel is away.
class ScreenPlaces final : public Component {
 public:
  static constexpr int Order = 2000;  // above what stands in the room, below panels, windows and films
  // For what has the screen alone, a film or a large window: `Quiet quiet(ScreenPlaces::AllOfPlay)`.
  static constexpr int AllOfPlay = 28490;
  static ScreenCard& Add(ScreenPlace place, std::string name, int rank = 0);

  static inline PerRun<AnyOf<>> Away;        // people don't play now, but edit, for example: nothing is shown
  static inline PerRun<AnyOf<>> WindowOpen;  // keys and bag give way to it, and news wait
  static inline PerRun<AnyOf<>> TalkInRoom;  // what is said may hang in the room, and not on a card
  static inline PerRun<AnyOf<>> ToldInRoom;  // subtitles hang there: notices keep clear of them
  static bool Talking();                     // somebody talks with the player, or tells something
  static const ScreenCard* Task();           // the card of the tasks, if it is seen
  static float FloatingNews();               // how high they are where they float before the eyes
  static bool NewsHideWords();               // a banner would lie on what one reads in the room

  // Areas are counted from the upper left corner down, in units. The cards of one place may not matter.
  static bool IsFree(const Rect& area, ScreenPlace but = ScreenPlace::Count);
  static Rect AreaOfShare(const Rect& share);  // of the screen, from its lower left corner
  struct Span {
    float from, to;
  };
  static Span BetweenBars();  // what the bars at the top leave free in the middle of the screen
  static float BesideRail();  // from the left edge of the screen to what stands beside the tools

  void OnEnable() override;
  void OnDisable() override;

 private:
  friend class ScreenCard;
  static ScreenPlaces& Ensure();
  Box& BoxOf(ScreenPlace place) const { return *boxes_[static_cast<size_t>(place)]; }
  Box& HostOf(const ScreenCard& card) const;
  void BuildBox(ScreenPlace place);
  Canvas& NewsCanvas() const;
  bool NewsFloat() const;
  bool FitsBetweenBars(const ScreenCard& card) const;
  void MoveTasks();
  void Sort(ScreenCard& card);
  void Prepare();
  void ChooseCards();
  void KeepTaskOffWords();
  void ArrangeScores();
  bool HasPanelAtLeft() const;
  Rect InPixels(const Rect& area) const;
  void AskForPlaces();
  void Ask(ScreenPlace place, ScreenPiece piece);
  void Measure(ScreenPlace place, std::vector<Vector2>& sizes) const;
  void Take(ScreenPlace place, size_t dropped) const;

  std::array<Ref<Box>, static_cast<size_t>(ScreenPlace::Count)> boxes_;
  Vector2 size_;
  bool phone_ = false, narrow_ = false;
  struct Asked {  // what the places that were asked for depend on
    Vector2 size;
    bool phone = false, alone = false, talk = false, floats = false;
    bool operator==(const Asked&) const = default;
  };
  Asked now_;
  std::optional<Asked> asked_;
};

}  // namespace Quelt::UI
