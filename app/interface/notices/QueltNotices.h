#pragma once
#include "app/interface/notices/PlayNotice.h"
#include "base/PerRun.h"

// Small news of an activity: a task done, a thing received. Shown only where the scene's makers want all of them.
class QueltNotices {
 public:
  static inline PerRun<bool (*)()> WantsAll{nullptr};  // said by whoever keeps the scene's players
  static bool Quiet() { return !*WantsAll || !(*WantsAll)(); }
  static void Minor(std::string_view message, Quelt::UI::ToastKind kind = Quelt::UI::ToastKind::Info) {
    if (!Quiet()) Quelt::UI::PlayNotice::Show(message, kind);
  }
  static void Minor(std::string_view message, std::string_view icon, Quelt::UI::ToastKind kind) {
    if (!Quiet()) Quelt::UI::PlayNotice::ShowIcon(message, icon, kind);
  }
};
