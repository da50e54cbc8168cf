/*
 * Keeps a line of text in a window's footer, and the hint on the window's cross, in step with
 * WindowSaver. Add builds the label and puts the component on the label's own node, where Say
 * looks for it. Both events lead to Say, which reads the whole state anew.
 */
#include "app/making/saving/SavedLine.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/making/saving/WindowSaver.h"

using Quelt::Creator::CreatorUI, Quelt::Creator::DeletionWatch;

void SavedLine::Add(Node& footer, Part shown, Action<> close, std::string_view savedKey) {
  DeletionWatch::On(footer, std::move(shown), std::move(close));
  CreatorUI::Spring(footer);
  Label& label = CreatorUI::Hint(footer, savedKey).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  // With no minimum width the line can give way to the buttons, and a long text ends in an
  // ellipsis.
  label.node().Need<LayoutSize>().SetMinWidth(0);
  label.node().Add<SavedLine>([&](SavedLine& line) { line.savedKey_ = savedKey; });
}

void SavedLine::OnEnable() {
  WindowSaver::Changed->Listen(this, &SavedLine::Say);
  QueltSceneChanges::Changed->Listen(this, &SavedLine::Say);
  // What changed while the line was disabled went unheard, so it catches up at once.
  Say();
}

void SavedLine::OnDisable() {
  WindowSaver::Changed->Stop(this, &SavedLine::Say);
  QueltSceneChanges::Changed->Stop(this, &SavedLine::Say);
}

// The label is hidden only where the window is saved but Count() isn't 0: with two changes left,
// Saved shows nothing, while Saving still shows its text.
void SavedLine::Say() {
  using State = WindowSaver::State;
  const State now = WindowSaver::Now();
  Label& label = *node().Get<Label>();
  // The bar behind the window may say that something else in the space isn't saved.
  label.SetEnabled(now != State::Saved || !QueltSceneChanges::Ensure().Count());
  Quelt::UI::LocalizedText::Say(&label, now == State::Saving     ? "studio.saving"
                                        : now == State::NotSaved ? "studio.notSaved"
                                        : now == State::Never    ? "tutorial.ui.noSave"
                                                                 : savedKey_);
  // The cross is no way to discard it.
  const auto* guard = node().Above<Quelt::Creator::CreatorModalGuard>();
  // Without such a window there is no cross to explain; the label is already set by then.
  if (!guard || !guard->modal || !guard->modal->close) return;
  guard->modal->close->node().Need<Quelt::UI::QueltTooltipTarget>().SetKey(now == State::Saved ? "common.close.saved"
                                                                                               : "common.close");
}
