#pragma once
#include <functional>
#include <vector>

#include "app/interface/notices/ScreenPlaces.h"

namespace Quelt::UI {

// Short news in the middle of the upper edge, one at a time:
//
//   ScreenNews::Show(ScreenNews::Badge, [name](Node& plate) { Factory::Text(plate, "Name", TextRole::Title, "", name);
//   });
//
// Long ones stay until they can have been read. What somebody says comes first, then a new task, then all else.
//
// What takes its turn is built then, so `fill` gets everything by value.
class ScreenNews final : public Component {
 public:
  enum Kind : uint8_t {
    Barred,    // at once: it answers a step of the player
    Task,      // then it flies to the card of the tasks
    TaskNow,   // the same at once, whatever has the screen
    Badge,     // also while somebody talks
    Greeting,  // of a zone; waits for its turn as long as it `holds`, but not for long
  };
  using Fill = std::function<void(Node& plate)>;
  static void Show(Kind kind, Fill fill, std::function<bool()> holds = {});
  static bool CanShow(Kind kind);  // now, as far as the rest of the screen goes
  static bool AreSeen();
  // What has happened is told once nobody speaks, and the new task was read: but it doesn't wait for long.
  static bool WaitsForWords(double since);
  static inline PerRun<AnyOf<>> Wait;  // all of them, and tips for tools: a newcomer is shown around in their place
  static inline PerRun<AnyOf<>> GainShows;  // points that have just changed stand right above: a badge follows them
  static inline PerRun<AnyOf<>> FilmPlays;  // then the notices in the corner (QueltToasts) wait, too

  void OnFrame() override;

 private:
  struct Item {
    Kind kind;
    Fill fill;
    std::function<bool()> holds;
    double since;
  };
  void Begin(Item item);
  void End();
  void FlyToTask(Node& card);

  std::vector<Item> waiting_;
  Item now_;
  Ref<ScreenCard> card_;
  double least_ = 0, until_ = 0;  // it stays until the first, and then as long as it holds until the second
};

}  // namespace Quelt::UI
