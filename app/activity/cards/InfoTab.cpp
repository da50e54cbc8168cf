/*
 * Builds the inspector page on which a creator writes a card, and registers the role that first
 * gives a thing one. Show draws the page part by part from a copy of the card's block; the
 * controls leave that copy alone and hand small changes to Change, which passes them to Edit.
 * Changes that add or take away rows ask for the page to be built again, while typing doesn't.
 * Callbacks may run long after the page was drawn, so they ask feature() again for the card.
 */
#include "app/activity/cards/InfoTab.h"

#include "app/activity/cards/InfoCard.h"
#include "app/activity/clues/ClueEditor.h"
#include "app/files/downloads/Link.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/FieldName.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/LanguageRow.h"
#include "app/making/panels/MediaRow.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/making/panels/TranslationHint.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

// A fresh card starts with the thing's name as its title, so it isn't blank. done is told last,
// once the record has been written.
void MakeCard(RuntimeMadeObject& object, const ObjectRole::Done& done) {
  InfoBlock block;
  block.title.Set(object.myName);
  QueltRecords::Write(object, QueltInfo::Kind, Record::ToTree(block, Record::Blocks));
  QueltToasts::ShowKey("info.made", ToastKind::Success);
  done(true);
}

// A file name may be longer than the row: it then ends in an ellipsis, and tags in it aren't acted
// on.
void OnOneLine(Label& label) {
  label.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Left, AlignY::Middle);
  Factory::Size(label, -1, -1, 1).SetMinWidth(0);
}

}  // namespace

void InfoTab::Register() {
  QueltInspectorTabs::Register<InfoTab>();
  QueltObjectRoles::Register({.id = QueltInfo::Kind,
                              .icon = "info",
                              .titleKey = "roles.info",
                              .lineKey = "roles.info.line",
                              .tabId = QueltInfo::Kind,
                              .order = 60,
                              .can = &QueltRecords::CanBecomeFixed,
                              .make = &MakeCard});
}

template <class F>
void InfoTab::Change(F change, bool rebuild) {
  Edit(change, rebuild);
}

void InfoTab::Show(Node& page, QueltInfo& card) {
  // Starts with the language of the interface, then stays with the one chosen here when the page
  // is rebuilt.
  if (language_.empty()) language_ = QueltLoc::Language();
  const InfoBlock block = card.block();
  AddWords(page, block);
  Factory::Divider(page);
  AddPictures(page, block);
  Factory::Divider(page);
  AddSound(page, block);
  AddWays(page, block);
  AddClue(page, block);
  AddActions(page);
}

// ---- what it says

void InfoTab::Clip(LocText& text, const std::string& typed, size_t most) const {
  // Trimmed before it is cut, so that spaces at the start don't use up the limit. Only the
  // language being written is set.
  text.Set(language_, Text::Cut(Text::Trim(typed), most));
}

void InfoTab::AddWords(Node& page, const InfoBlock& block) {
  // The fields show one language at a time, so a switch has to rebuild the page to fill them with
  // the other words.
  LanguageRow::Named(page, "info.card", language_, {this, [this](const std::string& code) {
                                                      language_ = code;
                                                      QueltInspectorTabs::Rebuild(Id());
                                                    }});
  FieldName(page, "info.title");
  TranslationHint::Add(
      CreatorUI::Field(page, "info.title.placeholder", block.title.In(language_),
                       {this,
                        [this](const std::string& typed) {
                          Change([&](InfoBlock& card) { Clip(card.title, typed, InfoBlock::TitleLength); });
                        }}),
      block.title, language_)
      .limit = InfoBlock::TitleLength;
  FieldName(page, "info.text");
  TranslationHint::Add(
      CreatorUI::Area(page, "info.text.placeholder", block.text.In(language_),
                      {this,
                       [this](const std::string& typed) {
                         Change([&](InfoBlock& card) { Clip(card.text, typed, InfoBlock::TextLength); });
                       }},
                      110),
      block.text, language_)
      .limit = InfoBlock::TextLength;
}

void InfoTab::AddPictures(Node& page, const InfoBlock& block) {
  CreatorUI::Overline(page, "info.pictures");
  for (size_t i = 0; i < block.pictures.size(); ++i) {
    const std::string link = block.pictures[i];
    auto remove = [this, i, link] {
      Change(
          [&](InfoBlock& changed) {
            // The row was drawn from an older list, which may have changed since. The picture goes
            // only if the same link still stands at the same place; in a list A, B, B the place
            // also tells the two B apart.
            if (i < changed.pictures.size() && changed.pictures[i] == link)
              changed.pictures.erase(changed.pictures.begin() + static_cast<ptrdiff_t>(i));
          },
          true);
    };
    MediaRow::Add(page, link, false, static_cast<int>(i + 1), "info.pictures.remove.tip", {this, remove});
  }
  auto add = [this] {
    CreatorMediaPicker::Pick("IMG", {feature(), [this, card = feature()](const std::string& link, const std::string&) {
                                       // Another thing may have been selected while the picker was
                                       // open, and the picture must not land on that one's card.
                                       if (card != feature()) return;
                                       Change([&](InfoBlock& changed) { changed.pictures.push_back(link); }, true);
                                     }});
  };
  QueltButton& button = CreatorUI::Button(page, "info.pictures.add", ButtonVariant::Secondary, "add_photo_alternate",
                                          {this, add}, ControlSize::Small, "info.pictures.add.tip");
  Factory::FillWidth(button);
  // Out of use from the eighth picture on. Removing one rebuilds the page and so frees the button
  // again.
  button.SetInteractable(block.pictures.size() < InfoBlock::MostPictures);
}

void InfoTab::AddSound(Node& page, const InfoBlock& block) {
  const std::string link = block.sound.value_or("");
  Box& row = CreatorUI::LabelledRow(page, "info.sound", InspectorTab::LabelWidth, "info.sound.tip");
  auto pick = [this] {
    CreatorMediaPicker::Pick("AUDIO",
                             {feature(), [this, card = feature()](const std::string& chosen, const std::string&) {
                                if (card == feature())
                                  Change([&](InfoBlock& changed) { changed.sound = chosen; }, true);
                              }});
  };
  QueltButton& button =
      CreatorUI::Button(row, "", ButtonVariant::Secondary, "volume_up", {this, pick}, ControlSize::Small);
  button.node().name = "Sound";
  Factory::FillWidth(button);
  const std::string file = Link::LastPart(link);
  // The name without its ending: "bell.mp3" gives "bell". Without a dot rfind gives npos, and
  // substr then keeps the whole name.
  button.label->SetText(link.empty() ? QueltLoc::Get("info.sound.none") : file.substr(0, file.rfind('.')));
  OnOneLine(*button.label);
  if (link.empty()) return;
  CreatorUI::IconButton(row, "NoSound", "close", "info.sound.remove.tip",
                        {this, [this] { Change([](InfoBlock& changed) { changed.sound.reset(); }, true); }},
                        ControlSize::Small);
}

// ---- how it is found and opened

void InfoTab::AddWays(Node& page, const InfoBlock& block) {
  FormRows::WordButtons(page, "info.hint", {"look", "always"}, block.hint,
                        {this, [this](const std::string& hint) {
                           Change([&](InfoBlock& card) { card.hint = hint; }, true);
                           // While editing, the badge is hidden except during a preview, so one is
                           // started to show what was chosen.
                           if (feature() && feature()->block().Badged())
                             feature()->PreviewHint(feature()->block().HintScale());
                         }});
  if (block.Badged()) {
    CreatorUI::SliderRow(
        page, "info.hint.size", InfoBlock::HintSizeMin, InfoBlock::HintSizeMax, block.HintScale(),
        [](float size) { return QueltLoc::Get("info.hint.size.value", {Numbers::RoundToInt(size * 100)}); },
        {this,
         [this](float size) {
           // Sizes go in steps of 0.05: 1.23 * 20 = 24.6 rounds to 25 and gives 1.25. A drag can
           // call this many times, so the size isn't written here: the card previews it at once
           // and saves it after the slider has rested.
           if (feature()) feature()->WantHintSize(static_cast<float>(Numbers::RoundToInt(size * 20)) / 20);
         }},
        InspectorTab::LabelWidth, "info.hint.size.tip");
  }
  FormRows::WordButtons(page, "info.open", {"prompt", "press"}, block.open, Sets(&InfoBlock::open));
}

// The clue that the card gives, in a part of its own.
void InfoTab::AddClue(Node& page, const InfoBlock& block) {
  Factory::Divider(page);
  const std::string text = block.text.Get();
  ClueEditor::Build(page, {.now = block.clue,
                           .save = {this,
                                    [this](const std::optional<ClueDef>& clue) {
                                      // Read before the change, as the old answer is lost
                                      // afterwards. The page is rebuilt only if the answer
                                      // differs, so other edits of the clue leave it standing.
                                      const bool wasSought = feature() && feature()->block().ClueIsSought();
                                      Change([&](InfoBlock& card) { card.clue = clue; });
                                      // A row below is there only for those.
                                      if (feature() && feature()->block().ClueIsSought() != wasSought)
                                        QueltInspectorTabs::Rebuild(Id());
                                    }},
                           .redraw = {this, [this] { QueltInspectorTabs::Rebuild(Id()); }},
                           .words = text.empty() ? block.title.Get() : text,
                           .hasPicture = !block.pictures.empty(),
                           .hintKey = "kit.clue.adds.info.hint"});
  // Both rules below speak of the clue, so without one there is nothing to set.
  if (!block.clue) return;
  // The pointer to member says which word of the block a row shows and writes, so one helper
  // serves both rules.
  auto rule = [&](const char* key, std::string InfoBlock::* word) {
    FormRows(page, 150).Word(
        key, {"open", "closed"}, block.*word,
        {this, [this, word](const std::string& chosen) { Change([&](InfoBlock& card) { card.*word = chosen; }); }});
  };
  rule("info.afterClue", &InfoBlock::afterClue);
  // The word has an effect only for a clue that is found during a search: for others
  // WaitsForSearch is false whatever it says.
  if (block.ClueIsSought()) rule("info.beforeClue", &InfoBlock::beforeClue);
}

void InfoTab::AddActions(Node& page) {
  Factory::Divider(page);
  Box& row = CreatorUI::Row(page, "Actions", 8, 36);
  row.node().Get<RowLayout>()->SetExpand(true, false);
  auto show = [this] {
    // Goes straight to the window and not through QueltInfo::Use, which refuses while editing. So
    // a try raises no Looked and isn't recorded.
    if (feature()) InfoCard::Show(*feature());
  };
  Factory::FillWidth(CreatorUI::Button(row, "info.try", ButtonVariant::Secondary, "visibility", {this, show},
                                       ControlSize::Small, "info.try.tip"));
  auto stop = [this] {
    // The card may be gone by the time of the click; then nothing is removed and no notice
    // appears.
    if (!feature()) return;
    feature()->Remove();
    QueltToasts::ShowKey("info.stopped");
  };
  Factory::FillWidth(CreatorUI::Button(row, "info.stop", ButtonVariant::Ghost, "delete", {this, stop},
                                       ControlSize::Small, "info.stop.tip"));
}

}  // namespace Quelt::Creator
