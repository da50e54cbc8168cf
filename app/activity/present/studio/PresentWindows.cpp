#include "app/activity/present/studio/PresentWindows.h"

#include "app/activity/present/QueltPresent.h"
#include "app/activity/present/studio/CardWindow.h"
#include "app/activity/present/studio/CutsceneEditor.h"
#include "app/activity/present/studio/LineWindow.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/InEveryLanguage.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using UI::QueltLoc;

namespace {

template <class Piece>
std::string FreeId(const char* stem, const std::vector<Piece>& pieces) {
  std::vector<std::string> taken;
  for (const Piece& piece : pieces) taken.push_back(piece.id);
  return PresentBlock::FreeId(stem, taken);
}

}  // namespace

std::string PresentWindows::NewCard() {
  const std::vector<CardDef>& cards = QueltPresent::Editing().cards;
  const size_t number = cards.size() + 1;
  CardDef card;
  card.id = FreeId("card", cards);
  card.over = UI::InEveryLanguage("present.card.defaultOver", {number});
  card.title = number == 1 ? UI::InEveryLanguage("present.card.defaultTitle")
                           : UI::InEveryLanguage("present.card.defaultTitleN", {number});
  QueltPresent::Change([&](PresentBlock& pieces) { pieces.cards.push_back(card); });
  return card.id;
}

std::string PresentWindows::NewLine() {
  NarrationLine line;
  line.id = FreeId("line", QueltPresent::Editing().lines);
  line.text = UI::InEveryLanguage("present.line.defaultText");
  QueltPresent::Change([&](PresentBlock& pieces) { pieces.lines.push_back(line); });
  return line.id;
}

void PresentWindows::AddTrack(Action<const std::string&> added) {
  const auto add = [added](const std::string& link, const std::string& title) {
    if (link.empty()) return;
    const MusicTrack track{.id = FreeId("track", QueltPresent::Editing().tracks),
                           .name = title.empty() ? QueltLoc::Get("present.track.unnamed") : title,
                           .url = link};
    QueltPresent::Change([&](PresentBlock& pieces) { pieces.tracks.push_back(track); });
    UI::QueltToasts::ShowKey("present.track.added", UI::ToastKind::Success);
    added(track.id);
  };
  CreatorMediaPicker::Pick("AUDIO", CreatorMediaPicker::Chosen(add));
}

void PresentWindows::EditCard(const std::string& id) { CardWindow::Open(id); }
void PresentWindows::EditLine(const std::string& id) { LineWindow::Open(id); }
bool PresentWindows::Open() { return CardWindow::IsOpen() || LineWindow::IsOpen(); }

Task<> PresentWindows::StepAside(Ref<CreatorModal> window, float seconds) {
  const Ref<Studio> editor(CutsceneEditor::IsOpen() ? &CutsceneEditor::Current()->window() : nullptr);
  window->Show(false);
  if (editor) editor->Show(false);
  co_await RealSeconds(seconds);
  if (editor) editor->Show(true);
  if (window && EditMode::IsOn()) window->Show(true);
}

void PresentWindows::AskDelete(std::string_view bodyKey, Action<> yes) {
  UI::QueltPopup::Ask(QueltLoc::Get("present.delete.title"), QueltLoc::Get(bodyKey), QueltLoc::Get("common.delete"),
                      QueltLoc::Get("common.cancel"), std::move(yes), {}, true);
}

}  // namespace Quelt::Creator
