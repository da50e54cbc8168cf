/*
 * Shows dialogues in the library window, from the card in the list to the dialog that makes a new
 * one. Boot connects the section with dialogue rows, list makers, the room's tools and the event
 * that fires when someone takes part in a dialogue. Complete, Card and AskNew are overrides
 * through which the shared section base gets what is special to dialogues. The display picked in
 * AskNew waits in display_ until the name is confirmed, and goes into the blank dialogue then.
 */
#include "app/activity/dialogues/studio/DialoguesSection.h"

#include "app/activity/characters/DialogueRow.h"
#include "app/activity/dialogues/DialogueStart.h"
#include "app/activity/dialogues/studio/DialoguePreview.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/HintApart.h"
#include "app/making/panels/ListMakers.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/room/RoomTool.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// The count goes in twice: as an int that chooses the plural form, and as the number that stands
// in the words.
std::string Counted(std::string_view key, size_t count) {
  return QueltLoc::Plural(key, static_cast<int>(count), {static_cast<int64_t>(count)});
}

}  // namespace

void DialoguesSection::Boot() {
  StudioSection::Boot();
  DialogueRow::edit = Action<const std::string&>(&DialoguesSection::OpenAny);
  ListMakers::Add(Current().Id(), {"dialogues"});
  QueltLibrary::AddTool(Current(), RoomTool::Group::People, 3, [] { return Current().CountHere(); });
  // It would go on behind the window from which it was started.
  DialogueStart::TakesPart->Listen(Action<>([] {
    // The studio may not be open, so it is tested before it is closed, and it goes before the
    // window.
    if (DialogueStudio* open = Current().studio()) open->Close();
    if (QueltLibrary::IsOpen()) QueltLibrary::Close();
  }));
}

void DialoguesSection::Complete(LibraryBrowser::Setup& setup) {
  setup.menu = [](const std::string& id) -> LibraryBrowser::Menu {
    // Asked each time a menu is made, so the entry follows the connection. Offline the menu is
    // empty.
    if (!QueltCreatorNet::Online()) return {};
    return {QueltContextMenu::Item::Keyed("dialogues.card.start", "play_arrow", Action<>([id] {
                                            // The entry keeps the id alone and looks the dialogue
                                            // up on the click. What has changed since is started
                                            // as it is now, and what is gone isn't started.
                                            if (auto dialogue = DialogueLibrary::Library().FindHere(id))
                                              DialoguePreview::Start(*dialogue);
                                          }))};
  };
}

Box& DialoguesSection::Card(Node& place, const DialogueDef& shown) const {
  Box& card = CreatorUI::Card(place, "Dialogue_" + shown.id, ColorRole::SurfaceRaised, 16, 14, 8);
  Box& top = CreatorUI::Row(card, "Top", 10, 38);
  const Color accent = CreatorUI::C(ColorRole::Accent);
  Image& cover = CreatorUI::Dot(top, accent.WithAlpha(0.18f), 38, false);
  cover.node().name = "Cover";
  Image& icon = CreatorUI::Icon(cover, "forum", 22, ColorRole::Accent);
  icon.box().SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({});
  // Clicks on the icon go through to what lies below it.
  icon.pointerTarget = false;
  // The key is made from the stored value, so each display that a dialogue can have needs words
  // under this prefix.
  CreatorUI::Label(top, "dialogues.display." + shown.settings.display, TextRole::Caption, ColorRole::TextSecondary);
  Label& name = CreatorUI::Words(card, shown.Name(), TextRole::BodyStrong);
  name.SetWrap(true).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Left, AlignY::Top);
  Factory::Size(name, -1, 44, 1);
  const std::string meta = Counted("dialogues.meta.speakers", shown.speakers.size()) + " · " +
                           Counted("dialogues.meta.steps", shown.nodes.size());
  CreatorUI::Words(card, meta, TextRole::Caption, ColorRole::TextMuted).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  return card;
}

// ---- a new one

void DialoguesSection::AskNew() {
  // The section outlives its dialog, so an earlier pick would still be here. This has to match the
  // option 0 that the choice below starts with.
  display_ = DialogueSettings::Bubble;
  TextField& name = StartDialog("QueltNewDialogue", 620);
  FieldName(*dialog_->body, "dialogues.settings.display");
  CreatorUI::Choice(
      *dialog_->body, "Display", {"dialogues.display.bubble", "dialogues.display.subtitle"}, 0,
      {this, [this](int picked) { display_ = picked ? DialogueSettings::Subtitle : DialogueSettings::Bubble; }}, {},
      {"dialogues.display.bubble.hint", "dialogues.display.subtitle.hint"});
  HintApart(*dialog_->body, "dialogues.new.hint");
  // Runs on confirmation, so the last pick counts. The blank dialogue is begun in the language of
  // the interface.
  EndDialog(name, {this, [this](const std::string& named) {
                     DialogueDef blank = DialogueLibrary::Blank(named, QueltLoc::Language());
                     blank.settings.display = display_;
                     Create(std::move(blank)).Forget();
                   }});
}

}  // namespace Quelt::Creator
