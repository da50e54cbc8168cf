/*
 * Shows a window with a card for each way to start what the caller describes in `What`, and
 * carries out the way that is pressed. One window at a time lives in the per-run slot `open`, and
 * letting go of that slot is how it closes. The two ways that write into the scene are offered
 * only in edit mode.
 */
#include "app/making/templates/HowItStarts.h"

#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/ActionCard.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/templates/NewActivity.h"
#include "app/making/templates/QueltRecipes.h"
#include "app/making/templates/QueltSceneTemplates.h"

namespace Quelt::Creator {

using UI::QueltToasts;
using UI::ToastKind;

namespace {

PerRun<Own<HowItStarts>> open;

// Empties the slot before the window is let go, so whatever its end sets off finds no window
// there.
void Close() { Own<HowItStarts> last = std::exchange(*open, nullptr); }

}  // namespace

void HowItStarts::Open(What what) {
  open = Make<HowItStarts>();
  (*open)->what_ = std::move(what);
  (*open)->Build();
}

void HowItStarts::Build() {
  modal_ = CreatorUI::MakeModal("QueltHowItStarts", what_.titleKey, 560, 0, true, QueltRecipes::SaveOrder);
  // While an area is being made the slot keeps the window, and MakeArea empties it when its wait
  // is over.
  modal_->Closing.Listen(Action<>(this, [this] {
    if (!busy_) Close();
  }));
  Node& body = modal_->body->node();
  Add(body, "start.host", "groups", &HowItStarts::ByHost);
  if (EditMode::IsOn()) {
    Add(body, "start.area", "select_all", &HowItStarts::InArea);
    Add(body, "start.scene", "play_circle", &HowItStarts::WithScene);
  }
  Add(body, "start.flow", "bolt", &HowItStarts::ByScript);
  modal_->Show(true);
  UI::QueltStagger::Play(&body, 4, 0.018f);
}

void HowItStarts::Add(Node& body, const char* key, const char* icon, void (HowItStarts::*pressed)()) {
  ActionCard(body, {.name = std::string("Way_") + key,
                    .icon = icon,
                    .title = QueltLoc::Get(key),
                    .line = QueltLoc::Get(std::string(key) + ".line"),
                    .press = {this, pressed}});
}

void HowItStarts::ByHost() {
  // Copied first: Close can destroy this object, and what_ with it.
  const Action<> host = what_.host;
  Close();
  host();
}

void HowItStarts::ByScript() {
  Close();
  CreatorLinks::Flow();
}

void HowItStarts::WithScene() {
  const Ref<PageData> page = QueltFlowWriter::AddPage(
      what_.name, {QueltFlowWriter::WhenPageStarts({what_.start(QueltFlowWriter::Everyone)})}, false);
  // The page was added without being run. From here it waits for the end of the editing; an empty
  // page is ignored.
  QueltSceneTemplates::StartAfterEditing(page);
  Close();
  QueltToasts::ShowKey(page ? "start.scene.done" : "ideas.failed", page ? ToastKind::Success : ToastKind::Error);
}

Task<> HowItStarts::MakeArea() {
  // A second press during the wait does nothing.
  if (std::exchange(busy_, true)) co_return;
  // Keeps this object alive over the wait, even if Open puts another window into the slot.
  const Own<HowItStarts> self(this);
  CreatorUI::Clear(*modal_->body);
  CreatorUI::Hint(*modal_->body, "ideas.making");
  const Own<NewActivity> activity = Make<NewActivity>();
  const std::string zone = activity->AddArea(what_.name, what_.start(QueltFlowWriter::Whoever));
  const bool worked = co_await activity->Place(what_.name);
  // A window opened meanwhile has the slot now, and must stay.
  if (*open == self) Close();
  QueltToasts::ShowKey(worked ? "start.area.done" : "ideas.failed", worked ? ToastKind::Success : ToastKind::Error);
  if (!worked) co_return;
  QueltLibrary::BackToRoom();
  // Only the action is wanted here, so key and icon stay empty. It finds the area by the id that
  // AddArea gave out before anything was placed.
  NewActivity::Show("", "", zone).go();
}

}  // namespace Quelt::Creator
