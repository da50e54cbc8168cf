#pragma once
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/documents/FollowsDocuments.h"
#include "app/making/panels/QueltEditRail.h"
#include "base/Only.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

// A window in which makers edit settings that belong to the whole scene. What they change goes to everybody half a
// second later; what others change meanwhile appears here.
//
//   class KitSettingsPanel final : public SetupWindow<KitSettingsPanel, KitSettings> {
//     static constexpr const char* Tool = "kit";   // its button among the tools of the makers
//     static void Open();                          // Begin(), then Show()
//     KitSettings Now() const;                     // as everybody has them
//     void Save();                                 // what `draft_` has changed
//     void Fill();                                 // body and footer of `modal_`
//   };
template <class Self, class T>
class SetupWindow : public Component {
 public:
  static bool IsOpen() { return instance_ && instance_->modal_ && instance_->modal_->IsShown(); }
  static void Toggle() {
    if (IsOpen())
      Close();
    else
      Self::Open();
  }
  static void Close() {
    if (!IsOpen()) return;
    instance_->modal_->Show(false);
    instance_->Flush();
    instance_->Closed();
  }
  void Closed() {}  // what is needed only while it is open can go

  void Changed(bool redraw = true) {
    constexpr double SaveAfter = 0.5;  // seconds
    saveAt_ = Clock::RealTime() + SaveAfter;
    redraw_ = redraw_ || redraw;  // in the next frame: the control that was pressed may go with it
  }
  void Flush() {  // saves at once what is due
    if (std::exchange(saveAt_, -1) >= 0) self().Save();
  }
  void Redraw() {
    redraw_ = false;
    modal_->Refill({&self(), &Self::Fill});
  }

  void OnFrame() override {
    if (saveAt_ >= 0 && Clock::RealTime() >= saveAt_) Flush();
    if (!IsOpen()) return;
    if (!EditMode::IsOn()) return Close();
    if (redraw_) Redraw();
  }

 protected:
  static void AddTool(RoomTool::Group group, int order, const char* icon, const char* label,
                      std::function<int()> number = {}) {
    QueltEditRail::Add({.id = Self::Tool,
                        .group = group,
                        .order = order,
                        .icon = icon,
                        .label = label,
                        .press = &SetupWindow::Toggle,
                        .close = &SetupWindow::Close,
                        .lit = &SetupWindow::IsOpen,
                        .number = std::move(number)});
  }
  static Self& Begin() {
    if (!instance_) {
      instance_ = Scenes::Kept().Add(Self::Tool).template Add<Self>();
      QueltPlayers::SetupChanged->Listen(instance_.Get(), &SetupWindow::Follow);
    }
    QueltOnePanel::Close(QueltOnePanel::Tools, Self::Tool);
    instance_->draft_ = Draft<T>(instance_->Now());
    return *instance_;
  }
  void Show(const char* name, std::string_view titleKey, float width, float height) {
    if (!modal_) {
      modal_ = CreatorUI::MakeModal(name, titleKey, width, height);
      modal_->Closing.Listen(Action<>(&SetupWindow::Close));
      FollowsDocuments::On(*modal_->body, {&self(), &SetupWindow::Redraw});
    }
    Redraw();
    modal_->Show(true);
  }

  static inline Only<Self> instance_;
  Draft<T> draft_;
  Own<CreatorModal> modal_;
  bool redraw_ = false;

 private:
  Self& self() { return static_cast<Self&>(*this); }
  void Follow() {
    if (!IsOpen()) return;
    const Json before = Record::ToTree(*draft_, Record::Blocks);
    draft_.Follow(self().Now());
    redraw_ = redraw_ || Record::ToTree(*draft_, Record::Blocks) != before;
  }
  double saveAt_ = -1;
};

}  // namespace Quelt::Creator
