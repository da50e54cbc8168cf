#pragma once
#include "app/activity/screens/QueltObjectScreen.h"

namespace Quelt::Creator {

// Messages on screens that people shall notice: each of them hears a chime, reads which screen has something new, and
// sees a bell over it until they have come near.
class QueltScreenNotices {
 public:
  static constexpr const char* SayNotice = "screen.notice";
  static constexpr float SeenWithin = 2.2f;                 // metres, whatever the height
  static inline PerRun<Event<const std::string&>> Seen;     // the screen's id: the player here has come to it
  using People = std::optional<QueltObjectScreen::People>;  // none: everybody

  static void Send(QueltObjectScreen& screen, std::string_view title, std::string_view message,
                   const People& people = {});
  static void Clear(const QueltObjectScreen& screen, const People& people = {});  // only the bell
  static std::string Words(std::string_view title, std::string_view message);     // with the title large
  static void Boot();
};

}  // namespace Quelt::Creator
