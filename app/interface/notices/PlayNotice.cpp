/*
 * Hands each call on to the notice classes, with a flag up for as long as the call runs.
 * `NewsPlate::IsInPlay` reads it through `Now`, so a plate built within the call becomes light
 * even with a window open. What is built after the return no longer sees the flag.
 */
#include "app/interface/notices/PlayNotice.h"

#include "app/interface/notices/RoomNotice.h"
#include "base/PerRun.h"

namespace Quelt::UI {

namespace {

PerRun<bool> speaks{false};

// Bound to a scope, so that the flag falls on every way out. It doesn't count: the end of an inner
// one would lower the flag for an outer one too, and so would the end of a copy.
struct Speaks {
  Speaks() { *speaks = true; }
  ~Speaks() { *speaks = false; }
  Speaks(const Speaks&) = delete;
  Speaks& operator=(const Speaks&) = delete;
};

}  // namespace

void PlayNotice::Show(std::string_view message, ToastKind kind, float seconds) {
  const Speaks now;
  QueltToasts::Show(message, kind, seconds);
}

void PlayNotice::ShowKey(std::string_view key, ToastKind kind, float seconds) {
  const Speaks now;
  QueltToasts::ShowKey(key, kind, seconds);
}

void PlayNotice::ShowKeyWith(std::string_view key, ToastKind kind, const QueltLoc::Arguments& arguments) {
  const Speaks now;
  QueltToasts::ShowKeyWith(key, kind, arguments);
}

void PlayNotice::ShowIcon(std::string_view message, std::string_view icon, ToastKind kind, float seconds) {
  const Speaks now;
  QueltToasts::ShowIcon(message, icon, kind, seconds);
}

void PlayNotice::ShowAction(std::string_view message, std::string_view icon, std::string_view actionLabel,
                            Action<> press, float seconds) {
  const Speaks now;
  QueltToasts::ShowAction(message, icon, actionLabel, std::move(press), seconds);
}

void PlayNotice::ShowPicture(std::string_view message, std::string_view detail,
                             const std::function<void(Image& frame)>& picture) {
  const Speaks now;
  QueltToasts::ShowPicture(message, detail, picture);
}

void PlayNotice::Tell(std::string_view key, const std::string& name, std::string_view icon, bool isGain) {
  const Speaks now;
  RoomNotice::Tell(key, name, icon, isGain);
}

void PlayNotice::Raise(std::string_view key, char32_t glyph, std::function<QueltStandingNotice::Words()> say,
                       ColorRole tint) {
  const Speaks now;
  // `say` is called for the first time in here, with the flag up; when it is asked again later,
  // this flag is down.
  QueltStandingNotice::Raise(key, glyph, std::move(say), tint);
}

bool PlayNotice::Now() { return *speaks; }

}  // namespace Quelt::UI
