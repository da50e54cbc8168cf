#pragma once
#include "app/interface/notices/QueltStandingNotice.h"
#include "app/interface/notices/QueltToasts.h"

namespace Quelt::UI {

// What the activity tells those who play: on paper, as its cards are, also with one of its windows open. Here a feature
// says what was found, given, solved or isn't possible yet. What concerns the program, its connection or the work of
// makers stays with QueltToasts and QueltStandingNotice, which are dark over pages, windows and work. The calls are the
// same.
//   PlayNotice::ShowKey("items.bag.full", ToastKind::Warning);
class PlayNotice {
 public:
  static void Show(std::string_view message, ToastKind kind = ToastKind::Info,
                   float seconds = QueltToasts::DefaultSeconds);
  static void ShowKey(std::string_view key, ToastKind kind = ToastKind::Info,
                      float seconds = QueltToasts::DefaultSeconds);
  static void ShowKeyWith(std::string_view key, ToastKind kind, const QueltLoc::Arguments& arguments);
  static void ShowIcon(std::string_view message, std::string_view icon, ToastKind kind = ToastKind::Info,
                       float seconds = QueltToasts::DefaultSeconds);
  static void ShowAction(std::string_view message, std::string_view icon, std::string_view actionLabel, Action<> press,
                         float seconds = 8);
  static void ShowPicture(std::string_view message, std::string_view detail,
                          const std::function<void(Image& frame)>& picture);
  // As RoomNotice: several at once become one with their number.
  static void Tell(std::string_view key, const std::string& name, std::string_view icon, bool isGain = false);
  // One that stays until QueltStandingNotice::Lower.
  static void Raise(std::string_view key, char32_t glyph, std::function<QueltStandingNotice::Words()> say,
                    ColorRole tint = ColorRole::Info);

  static bool Now();  // what is being built comes from here
};

}  // namespace Quelt::UI
