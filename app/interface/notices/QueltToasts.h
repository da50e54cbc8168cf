#pragma once
#include <functional>

#include "app/interface/kit/QueltLoc.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

enum class ToastKind : int32_t { Info, Success, Warning, Error };

class QueltToastItem;

// Short notices in the corner of the screen, through which every feature says that something happened.
class QueltToasts final : public Component {
 public:
  static constexpr size_t MaxVisible = 4;
  static constexpr float DefaultSeconds = 3.5f;

  // Messages are shown word for word; keys are looked up first. An empty one shows nothing.
  static void Show(std::string_view message, ToastKind kind = ToastKind::Info, float seconds = DefaultSeconds);
  static void ShowKey(std::string_view key, ToastKind kind = ToastKind::Info, float seconds = DefaultSeconds);
  static void ShowKeyWith(std::string_view key, ToastKind kind, const QueltLoc::Arguments& arguments);
  static void ShowIcon(std::string_view message, std::string_view icon, ToastKind kind = ToastKind::Info,
                       float seconds = DefaultSeconds);
  static void ShowQuiet(std::string_view message, std::string_view icon, float seconds = DefaultSeconds);
  static void ShowAction(std::string_view message, std::string_view icon, std::string_view actionLabel, Action<> press,
                         float seconds = 8);
  // With a picture in place of the sign, and more words below. `picture` fills its frame.
  static void ShowPicture(std::string_view message, std::string_view detail,
                          const std::function<void(Image& frame)>& picture);
  static void Success(std::string_view message) { Show(message, ToastKind::Success); }
  static void Warning(std::string_view message) { Show(message, ToastKind::Warning); }
  static void Error(std::string_view message) { Show(message, ToastKind::Error, 5); }
  // Takes the one with these words away: what it said is over, or shown elsewhere.
  static void Dismiss(std::string_view message);
  static void DismissAll();

  void OnEnable() override;
  void OnDisable() override;
  void OnFrame() override;

 private:
  struct Wanted {
    std::string_view message, detail, icon, actionLabel;
    ToastKind kind = ToastKind::Info;
    float seconds = DefaultSeconds;
    bool quiet = false;
    Action<> press;
    std::function<void(Image& frame)> picture;
  };
  static void Raise(const Wanted& wanted);
  static QueltToasts& Ensure();
  QueltToastItem& Build(const Wanted& wanted);
  void Place();
  void Settle();

  Ref<Box> stack_;
  std::vector<Ref<QueltToastItem>> live_;  // the oldest first
  Vector2 corner_;                         // where they begin on a window
};

// One of them: comes, stays while the pointer or the focus is on it or its time lasts, and goes.
class QueltToastItem final : public Button {
 public:
  Action<> press;
  std::string message;
  int times = 1;  // said while it was there
  void Begin(Group& group, float seconds);
  void Hold(bool held) { held_ = held; }
  void Dismiss() { leaving_ = true; }
  bool Finished() const { return finished_; }
  // Once the list has placed it: where it stands beside that, on its way in and out.
  void Settle();

  void OnFrame() override;
  void Press() override;

 protected:
  void OnState(State state, bool atOnce) override { Hold(state != State::Normal && state != State::Disabled); }

 private:
  void Show(float alpha, float offset);
  Ref<Group> group_;
  float lifetime_ = 0, age_ = 0, leaveProgress_ = 0, beside_ = 0;
  bool held_ = false, leaving_ = false, finished_ = false;
};

}  // namespace Quelt::UI
