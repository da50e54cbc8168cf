#pragma once
#include <array>

#include "app/interface/notices/ScreenCard.h"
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

// Decides where cards stand on the screen of people who play, how wide they may be, and what gives way to what.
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

  // Bars, maps and panels that stand elsewhere: as long as one is shown, cards keep clear of it.
  static void Avoid(Box& piece);
  static inline PerRun<AnyOf<>> Away;        // people don't play now, but edit, for example: nothing is shown
  static inline PerRun<AnyOf<>> WindowOpen;  // keys and bag give way to it, and news wait
  static inline PerRun<AnyOf<>> TalkInRoom;  // what is said hangs in the room, as in a headset
  static inline PerRun<AnyOf<>> ToldInRoom;  // subtitles hang there: notices keep clear of them
  static bool Talking();                     // somebody talks with the player, or tells something
  static const ScreenCard* Task();           // the card of the tasks, if it is seen

  // How far down news reach where they get in the way of something that begins at this distance from the left.
  static float NewsReach(float from);
  // Counted from the upper left corner down, as all that stands there. The cards of one place may not matter.
  static bool IsFree(const Rect& area, ScreenPlace but = ScreenPlace::Count);
  static Rect AreaOfShare(const Rect& share);  // of the screen, from its lower left corner
  struct Span {
    float from, to;
  };
  static Span BetweenBars();  // what the bars at the top leave free in the middle of the screen
  static float RightReach();  // how far cards reach into the upper right corner: nothing below a map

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
  void Sort(ScreenCard& card);
  void Arrange();
  void ArrangeLeft();
  void ArrangeRight();
  void ArrangeScores();
  void Put(ScreenPlace place, Vector2 corner);
  template <class F>
  void Stack(ScreenPlace place, float top, F givesWay);
  Rect AreaOf(const Box& piece) const;  // counted from the upper left corner down: its top() is the lower edge
  template <class F>
  void EachPiece(const Rect& within, F call) const;

  std::array<Ref<Box>, static_cast<size_t>(ScreenPlace::Count)> boxes_;
  Vector2 size_;
  bool phone_ = false, narrow_ = false;
};

}  // namespace Quelt::UI
