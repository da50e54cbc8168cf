/*
 * Shows a character's phrases as a list and the chosen one as a form. The choice is an id in the
 * document's selected, which Now looks up afresh and In looks up inside a change. Handlers change
 * the character through Do or Type and then redraw what depends on it: Rebuild for list and form,
 * BuildList or BuildVariants for a part, ShowWords for one row while somebody types. While a voice
 * is busy the document is locked, and the commands that copy, move or delete a phrase are off.
 */
#include "app/activity/characters/studio/PhrasesPage.h"

#include "app/activity/characters/studio/MotionsPage.h"
#include "app/activity/clues/ClueEditor.h"
#include "app/activity/voices/VoicedText.h"
#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/making/panels/CreatorLinks.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltPrompt;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

// With no smallest width the text gives way to the marks and the number beside it, and ends in an
// ellipsis.
void PhraseLine(Label& label, float flexible = 1) {
  label.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(label, -1, 22, flexible).SetMinWidth(0);
}

// The first wording that has something to show speaks for the whole phrase. Empty if none has, for
// which ShowWords puts a hint.
std::string WordsOf(const CharacterPhrase& phrase, const std::string& language) {
  for (const PhraseVariant& variant : phrase.variants) {
    std::string words = variant.text.Get(language);
    if (!words.empty()) return words;
  }
  return "";
}

// It has words, but not all of them in this language.
bool IsMissing(const CharacterPhrase& phrase, std::string_view language) {
  // A wording that is empty in every language doesn't count, so one that was just added raises no
  // mark. One with French words alone marks the phrase for "en".
  return std::ranges::any_of(phrase.variants, [&](const PhraseVariant& variant) {
    return !variant.text.IsEmpty() && variant.text.In(language).empty();
  });
}

// The columns of a row start equally wide and take equal shares of the rest, whatever they hold.
Box& Labelled(Node& row, std::string_view key, std::string_view tip) {
  Box& column = CreatorUI::Column(row, std::string(key), 4);
  Factory::Size(column, 10, -1, 1).SetMinWidth(0);
  FieldName(column, key);
  UI::QueltTooltipTarget::Explain(&column, tip);
  return column;
}

}  // namespace

// BuildList and BuildFields put the entry for phrases without a set in front themselves.
std::vector<std::string> PhrasesPage::Sets(const CharacterDef& character) {
  std::vector<std::string> sets;
  for (const CharacterPhrase& phrase : character.phrases) sets.push_back(phrase.set);
  return Distinct::Of(sets);
}

// Ids come in the order of the phrases, and a phrase is listed once however many of its wordings
// lack the language.
std::vector<std::string> PhrasesPage::Missing(const CharacterDef& character, std::string_view language) {
  std::vector<std::string> missing;
  for (const CharacterPhrase& phrase : character.phrases) {
    if (IsMissing(phrase, language)) missing.push_back(phrase.id);
  }
  return missing;
}

PhrasesPage::PhrasesPage(CharacterStudio& studio) : studio_(studio) {
  Studio& window = studio.window();
  page_ = window.Page(780, CharacterStudio::Phrases);
  Factory::FillWidth(CreatorUI::Button(window.listFoot(), "characters.phrases.add", ButtonVariant::Secondary, "add",
                                       {this, &PhrasesPage::Add}, ControlSize::Medium, "characters.phrases.add.tip"));
  window.search().changed.Listen(this, [this](const std::string& typed) {
    search_ = typed;
    BuildList();
  });
  // Double, Move and Delete read Now without checking it, so this condition is what keeps them
  // from running without a phrase.
  const auto chosen = [this] { return IsOpen() && Now() && !studio_->voices().Busy(); };
  window.Let(Studio::Add, {this, &PhrasesPage::Add}, [this] { return IsOpen(); });
  window.Let(Studio::Double, {this, &PhrasesPage::Double}, chosen);
  window.Let(Studio::Remove, {this, [this] { Delete().Forget(); }}, chosen);
  window.Let(Studio::Up, {this, [this] { Move(-1); }}, chosen);
  window.Let(Studio::Down, {this, [this] { Move(1); }}, chosen);
  // Doesn't ask whether a voice is busy, because the same command has to stop a recording that is
  // running.
  window.Let(Studio::Record, {this, &PhrasesPage::Record}, [this] { return IsOpen() && Now(); });
  studio.voices().Redraw.Listen(this, [this] {
    if (!studio_) return;                                   // the voice arrived after it was closed
    studio_->document().locked = studio_->voices().Busy();  // the voice has to find its place again
    AllowRemoving();
  });
  Rebuild();
}

// The pointer leads into the document's own list, so it must not be kept across a change. None if
// the list is empty or the chosen phrase is gone.
const CharacterPhrase* PhrasesPage::Now() const {
  const auto found = std::ranges::find(phrases(), studio_->document().selected, &CharacterPhrase::id);
  return found == phrases().end() ? nullptr : &*found;
}

// Unlike Now this doesn't check: the chosen phrase must exist. Callers make sure of that with Now
// before they start a change.
CharacterPhrase& PhrasesPage::In(CharacterDef& open) const {
  return *std::ranges::find(open.phrases, studio_->document().selected, &CharacterPhrase::id);
}

void PhrasesPage::Rebuild() {
  // Undoing or a change from elsewhere may have removed the chosen phrase. The choice is put right
  // first, because both the list and the form read it.
  if (!Now()) studio_->document().selected = phrases().empty() ? "" : phrases().front().id;
  BuildList();
  BuildPhrase();
}

void PhrasesPage::Select(const std::string& phrase) {
  if (studio_->document().selected == phrase) return ShowChosen();
  // Ends the run of typing while its own phrase is still the chosen one.
  studio_->document().EndTyping();
  studio_->document().selected = phrase;
  // The rows stay and only their plates change, so the list needn't be built again for a click.
  for (const Row& row : rows_) Creator::ShowChosen(row.plate->node(), row.phrase == phrase);
  BuildPhrase();
  ShowChosen();
}

// ---- the list

void PhrasesPage::BuildList() {
  Box& list = studio_->window().list();
  CreatorUI::Clear(list);
  // The rows point at nodes that were just cleared away.
  rows_.clear();
  CreatorUI::OfferSearch(studio_->window().search(), phrases().size());
  if (phrases().empty()) return (void)CreatorUI::Hint(list, "characters.phrases.none");
  std::vector<std::string> sets = Sets(studio_->character());
  const bool grouped = !sets.empty();
  // The empty name comes first, so phrases without a set stand above the groups.
  sets.insert(sets.begin(), "");
  for (const std::string& set : sets) {
    bool first = true;
    for (const CharacterPhrase& phrase : phrases()) {
      // One can search for the id, the set or the words, but for the words only in the language
      // that is being written.
      const std::string all = phrase.id + " " + phrase.set + " " + WordsOf(phrase, studio_->language());
      if (phrase.set != set || !CreatorUI::Finds(all, search_)) continue;
      // The title waits for the first phrase that passes the search, so a group in which nothing
      // is found shows no title.
      if (std::exchange(first, false) && grouped) {
        const std::string title = set.empty() ? QueltLoc::Get("characters.phrases.noSet") : set;
        Label& words = CreatorUI::Words(list, Text::Upper(title), TextRole::Overline, ColorRole::TextMuted);
        words.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
        Factory::Size(words, -1, 30);
      }
      AddRow(phrase);
    }
  }
}

void PhrasesPage::AddRow(const CharacterPhrase& phrase) {
  const bool chosen = phrase.id == studio_->document().selected;
  Image& plate = Factory::Panel(studio_->window().list(), "Phrase_" + phrase.id, ColorRole::Transparent, 8);
  Creator::ShowChosen(plate.node(), chosen);
  Factory::Column(plate, 0, {10, 10, 8, 8});
  Factory::Size(plate, -1, 62);
  plate.node()
      .Add<::Button>([](::Button& button) { button.tinted = false; })
      .clicked.Listen(this, [this, id = phrase.id] { Select(id); });
  Box& head = CreatorUI::Row(plate, "Head", 8, 23);
  PhraseLine(CreatorUI::Words(head, phrase.id, TextRole::BodyStrong));
  Row row{phrase.id, plate, {}};
  // Each language gets its mark right away, and ShowWords switches it on or off. That way typing
  // can change the marks without a new row.
  for (size_t i = 0; i < row.missing.size(); ++i) {
    const std::string language = Text::Upper(CharacterStudio::Languages[i]);
    row.missing[i] = CreatorUI::Words(head, language, TextRole::Caption, ColorRole::Warning);
  }
  CreatorUI::Words(head, std::to_string(phrase.variants.size()), TextRole::Caption, ColorRole::TextMuted);
  Label& words = CreatorUI::Words(plate, "", TextRole::BodySmall, ColorRole::TextSecondary);
  PhraseLine(words);
  row.words = words;
  rows_.push_back(std::move(row));
  // Has to follow the push_back, since ShowWords looks for the row in rows_.
  ShowWords(phrase);
}

void PhrasesPage::ShowWords(const CharacterPhrase& phrase) {
  const auto row = std::ranges::find(rows_, phrase.id, &Row::phrase);
  // The search may have left this phrase out of the list.
  if (row == rows_.end()) return;
  const std::string words = WordsOf(phrase, studio_->language());
  row->words->SetText(words.empty() ? QueltLoc::Get("characters.phrases.noWords") : words);
  for (size_t i = 0; i < row->missing.size(); ++i)
    row->missing[i]->node().SetActive(IsMissing(phrase, CharacterStudio::Languages[i]));
}

void PhrasesPage::ShowChosen() {
  // Also used when the choice hasn't changed, to bring its row back into view.
  const auto isChosen = [this](const Row& row) { return row.phrase == studio_->document().selected; };
  if (Now() && !search_.empty() && std::ranges::none_of(rows_, isChosen)) {  // it isn't what was looked for
    // Set quietly, so the listener that rebuilds the list doesn't run as well; search_ is cleared
    // by hand for the same reason.
    studio_->window().search().SetQuietly("");
    search_.clear();
    BuildList();
  }
  const auto row = std::ranges::find_if(rows_, isChosen);
  if (row == rows_.end() || !row->plate) return;
  Layout::Update();  // it may be new
  UI::QueltTabKey::ScrollIntoView(&row->plate->box(), 0);
}

void PhrasesPage::Add() {
  if (phrases().size() >= Most) return QueltToasts::ShowKey("characters.phrases.tooMany", ToastKind::Warning);
  CharacterPhrase phrase;
  // The new phrase joins the group of the chosen one, so it appears where somebody is working.
  if (Now()) phrase.set = Now()->set;
  // Counting starts above the number of phrases: with three of them the first name tried has a 4,
  // and if that is taken, a 5.
  size_t number = phrases().size();
  do phrase.id = QueltLoc::Get("characters.phrases.defaultName", {++number});
  while (studio_->character().Phrase(phrase.id));
  // One empty wording gives the form a field, which the last line of this method needs.
  phrase.variants.emplace_back();
  // Copied before the phrase is moved into the document, as the choice is set from it afterwards.
  const std::string id = phrase.id;
  studio_->document().Do([&](CharacterDef& open) { open.phrases.push_back(std::move(phrase)); });
  studio_->document().selected = id;
  Rebuild();
  ShowChosen();
  fields_[0]->StartTyping();
}

void PhrasesPage::Double() {
  if (phrases().size() >= Most) return QueltToasts::ShowKey("characters.phrases.tooMany", ToastKind::Warning);
  CharacterPhrase copy = *Now();
  // Former ids stay with the original, else two phrases would claim the same ones.
  copy.was.reset();
  // The copy begins with the id of the original, so the loop runs at least once: "Hello" becomes
  // "Hello 2", or "Hello 3" if that exists. The name is shortened before the number is added, so "
  // 2" costs a name of full length two characters and " 10" three.
  for (int number = 2; studio_->character().Phrase(copy.id); ++number) {
    const std::string end = " " + std::to_string(number);
    copy.id = Text::Cut(Now()->id, LongestId - end.size()) + end;
  }
  const std::string id = copy.id;
  studio_->document().Do([&](CharacterDef& open) {
    const auto after = std::ranges::find(open.phrases, studio_->document().selected, &CharacterPhrase::id);
    // Right behind the original, and with the same set, so it is also the next one in the list.
    open.phrases.insert(after + 1, std::move(copy));
  });
  studio_->document().selected = id;
  Rebuild();
  ShowChosen();
}

// Up or down within its group.
void PhrasesPage::Move(int by) {
  const auto step = static_cast<ptrdiff_t>(by);
  // The place is worked out from the address, which is valid as Now points into this very list.
  const ptrdiff_t from = Now() - phrases().data(), end = std::ssize(phrases());
  ptrdiff_t to = from + step;
  while (to >= 0 && to < end && phrases()[static_cast<size_t>(to)].set != Now()->set) to += step;
  if (to < 0 || to >= end) return;
  // Swapping leaves the other groups in their order. With A and C in one set and B of another
  // between them, moving C up skips B and gives C, B, A. The choice is an id and so moves along.
  studio_->document().Do([&](CharacterDef& open) {
    std::swap(open.phrases[static_cast<size_t>(from)], open.phrases[static_cast<size_t>(to)]);
  });
  BuildList();
  ShowChosen();
}

Task<> PhrasesPage::Delete() {
  // Copied, because the phrase may change or vanish while the question is open.
  const std::string id = Now()->id;
  const std::string title = QueltLoc::Get("characters.phrases.delete.title"), yes = QueltLoc::Get("common.delete"),
                    no = QueltLoc::Get("common.cancel"), line = QueltLoc::Get("characters.phrases.delete.body", {id});
  const UI::Answer answer = co_await UI::QueltPopup::Ask(
      {.title = title, .message = line, .confirm = yes, .cancel = no, .destructive = true});
  if (answer != UI::Answer::Yes || Ended() || !studio_) co_return;
  // Looked up again after the wait: the list may be another one by now, and an old position could
  // hit the wrong phrase.
  const auto found = std::ranges::find(phrases(), id, &CharacterPhrase::id);
  if (found == phrases().end()) co_return;
  // Voices stop before the phrase goes, and the lock is brought up to date before the change that
  // follows.
  studio_->voices().Cancel();
  studio_->document().locked = studio_->voices().Busy();
  const ptrdiff_t place = found - phrases().begin();
  studio_->document().Do([&](CharacterDef& open) { open.phrases.erase(open.phrases.begin() + place); });
  // The phrase before it is chosen: deleting the one at 3 selects 2, deleting the first selects
  // the new first, and deleting the last one left selects none.
  studio_->document().selected =
      phrases().empty() ? "" : phrases()[static_cast<size_t>(std::max<ptrdiff_t>(place - 1, 0))].id;
  Rebuild();
}

// ---- the phrase that is chosen

void PhrasesPage::BuildPhrase() {
  // The page is emptied first only if the phrase or the language is another one. For the same
  // phrase Refill is enough, as after an undo. The exchange remembers the new state in the same
  // step as it compares.
  const std::string shows = studio_->document().selected + "|" + studio_->language();
  if (std::exchange(shown_, shows) != shows) {  // another phrase
    CreatorUI::LetGoOfKeyboard(*page_);
    CreatorUI::Clear(*page_);
  }
  CreatorUI::Refill(*page_, {this, &PhrasesPage::FillPhrase});
}

void PhrasesPage::FillPhrase() {
  // The old column goes with the page, and without a phrase no new one takes its place.
  variants_ = nullptr;
  const CharacterPhrase* phrase = Now();
  if (!phrase) {
    CreatorUI::EmptyState(*page_, "forum", "characters.phrases.empty.title", "characters.phrases.empty.hint");
    CreatorUI::Button(*page_, "characters.phrases.add.first", ButtonVariant::Primary, "add", {this, &PhrasesPage::Add});
    return;
  }
  Box& head = CreatorUI::Row(*page_, "Title", 10, 40);
  Label& title = CreatorUI::Words(head, phrase->id, TextRole::Heading);
  title.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  CreatorUI::IconButton(head, "Rename", "edit", "characters.phrases.id.tip", {this, &PhrasesPage::Rename},
                        ControlSize::Small, ButtonVariant::Ghost);
  CreatorUI::Spring(head);
  CreatorUI::IconButton(head, "Delete", "delete", "characters.phrases.delete.tip",
                        {this, [this] { Delete().Forget(); }}, ControlSize::Small, ButtonVariant::Ghost);
  BuildFields(*page_, *phrase);
  FieldName(*page_, "characters.phrases.variants");
  variants_ = CreatorUI::Column(*page_, "Variants", 14);
  BuildVariants();
}

void PhrasesPage::BuildFields(Node& page, const CharacterPhrase& phrase) {
  Box& row = CreatorUI::Row(page, "Fields", 14, UI::QueltPhoneSize::IsPhone() ? -1 : 66, Align::UpperLeft);
  const std::vector<std::string> sets = Sets(studio_->character());
  std::vector<std::string> names{QueltLoc::Get("characters.phrases.noSet")};
  names.insert(names.end(), sets.begin(), sets.end());
  names.push_back(QueltLoc::Get("characters.phrases.newSet"));
  // Entry 0 stands for no set, so the sets are shifted by one. With sets A and B the list reads
  // none, A, B, new, and a phrase in B shows entry 2. Group counts back the same way.
  const auto set = phrase.set.empty() ? 0 : std::ranges::find(sets, phrase.set) - sets.begin() + 1;
  // The handler keeps its own copy of the sets, so that the entry picked is read against the list
  // that was shown.
  CreatorUI::Dropdown(Labelled(row, "characters.phrases.set", "characters.phrases.set.tip"), names,
                      static_cast<int>(set), {this, [this, sets](int picked) { Group(picked, sets); }});

  std::vector<std::string> gestures = studio_->character().animations.gestures;
  // The character may have lost this gesture since. It stays in the list, so that the field shows
  // what the phrase really has.
  if (!phrase.gesture.empty() && std::ranges::find(gestures, phrase.gesture) == gestures.end())
    gestures.push_back(phrase.gesture);
  const auto offered = [gestures] {  // those of a library may still be read
    std::vector<CreatorLists::Option> all{{"", QueltLoc::Get("characters.phrases.noGesture")}};
    for (const std::string& motion : gestures) all.push_back({motion, MotionsPage::NameOf(motion)});
    return all;
  };
  CreatorLists::Dropdown(Labelled(row, "characters.phrases.gesture", "characters.phrases.gesture.tip"), offered,
                         phrase.gesture,
                         {this, [this, id = phrase.id](const std::string& motion) {
                            // The field belongs to the phrase it was built for. If another is
                            // chosen by now, In would change the wrong one.
                            if (!Now() || Now()->id != id) return;
                            studio_->document().Do([&](CharacterDef& open) { In(open).gesture = motion; });
                            if (!motion.empty()) studio_->stage().Play(motion);
                          }});
  const std::string words = studio_->character().Name() + " · " + phrase.id;
  QueltButton& clue = ClueEditor::Button(
      Labelled(row, "characters.phrases.clue", "kit.clue.adds.phrase.hint"),
      {.now = phrase.clue,
       .save = {this,
                [this, id = phrase.id](const std::optional<ClueDef>& clue) {
                  if (!Now() || Now()->id != id) return;  // another device took it away
                  studio_->document().Do([&](CharacterDef& open) { In(open).clue = clue; });
                }},
       .redraw = {this, &PhrasesPage::BuildPhrase},
       .words = words,
       .hasPicture = true,
       .hintKey = "kit.clue.adds.phrase.hint",
       .part = {*studio_,
                [studio = studio_, id = phrase.id] {
                  // Asks by id, so a phrase that was renamed counts as gone here, just like one
                  // that was deleted.
                  return std::ranges::count(studio->character().phrases, id, &CharacterPhrase::id) > 0;
                },
                words}});
  clue.SetVariant(ButtonVariant::Secondary);  // like the lists beside it, and in line with them
  Factory::FillWidth(clue);
  Factory::Size(clue, -1, 38);
  // The list also holds the phrase's own gesture, so the link appears only if there is nothing to
  // pick at all.
  if (gestures.empty()) {
    CreatorLinks::Row(page, "characters.phrases.gesture.none", "characters.tab.animations",
                      {this, [this] { studio_->window().OpenTab(CharacterStudio::Motions); }});
  }
}

void PhrasesPage::Rename() {
  const std::string before = Now()->id;
  if (studio_->voices().Busy()) return;
  QueltPrompt::Ask(QueltLoc::Get("characters.phrases.id"), QueltLoc::Get("characters.phrases.id.tip"),
                   {{"", before, "characters.phrases.id.placeholder", false, static_cast<int>(LongestId)}}, "common.ok",
                   [this, before](const QueltPrompt::Values& values) {
                     // Trimmed here as it is when saved, so spaces at the ends can't hide that an
                     // id is taken.
                     const std::string id = Text::Trim(values[0]);
                     const CharacterPhrase* other = studio_->character().Phrase(id);
                     // What Phrase finds counts as taken only if its present id equals the typed
                     // one but for capitals, and if it isn't the phrase being renamed. So "hello"
                     // may become "Hello".
                     return other && other->id != before && Text::EqualIgnoringCase(other->id, id)
                                ? QueltLoc::Get("characters.phrases.id.taken", {id})
                                : "";
                   },
                   {this, [this, before](const QueltPrompt::Values& values) {
                      const std::string id = Text::Cut(Text::Trim(values[0]), LongestId);
                      // Nothing is left to do for an empty or unchanged id, or if the phrase was
                      // renamed, deleted or left while the prompt was open.
                      if (id.empty() || id == before || !Now() || Now()->id != before) return;
                      studio_->document().Do([&](CharacterDef& open) {
                        CharacterPhrase& phrase = In(open);
                        // Keeps the former ids with the phrase, without the one it has now. From
                        // "greeting" to "hello" this leaves "greeting"; going back to "greeting"
                        // takes that out and leaves "hello".
                        std::vector<std::string> was = phrase.was.value_or(std::vector<std::string>());
                        std::erase(was, id);
                        was.push_back(std::exchange(phrase.id, id));
                        phrase.was = std::move(was);
                      });
                      // Only after the change, because In finds the phrase by its old id.
                      studio_->document().selected = id;
                      Rebuild();
                      ShowChosen();
                    }});
}

void PhrasesPage::Group(int picked, const std::vector<std::string>& sets) {
  // Holds the phrase by its id, as put may run much later, once the name of a new set was typed.
  const auto put = [this, phrase = Now()->id](const std::string& set) {
    if (!Now() || Now()->id != phrase) return;  // another device took it away while a name was typed
    studio_->document().Do([&](CharacterDef& open) { In(open).set = set; });
    Rebuild();
    ShowChosen();
  };
  if (picked == 0) return put("");
  // Entries from 1 to the number of sets are existing ones. The entry behind them is the one for a
  // new set and goes on to the prompt.
  if (static_cast<size_t>(picked) <= sets.size()) return put(sets[static_cast<size_t>(picked) - 1]);
  QueltPrompt::Ask(
      QueltLoc::Get("characters.phrases.newSet.title"), QueltLoc::Get("characters.phrases.newSet.body"),
      {{"characters.phrases.set", "", "characters.phrases.newSet.placeholder", false, static_cast<int>(LongestGroup)}},
      "characters.phrases.newSet.confirm",
      [](const QueltPrompt::Values& values) {
        // A blank name is refused because an empty set means that the phrase has none.
        return Text::IsBlank(values[0]) ? QueltLoc::Get("characters.phrases.newSet.empty") : "";
      },
      {this, [put](const QueltPrompt::Values& values) { put(Text::Trim(values[0])); }},
      {this, &PhrasesPage::BuildPhrase});
}

// ---- the ways to say it

void PhrasesPage::BuildVariants() {
  CreatorUI::Clear(*variants_);
  // BuildVariant adds to both lists in the order of the wordings, so an index in them is the index
  // of a wording.
  removes_.clear();
  fields_.clear();
  const size_t count = Now()->variants.size();
  for (size_t i = 0; i < count; ++i) BuildVariant(i);
  // Needs the full count of buttons, so it can't be done within the loop.
  AllowRemoving();
  VoiceHost::NoMicrophoneHint(*variants_);
  // At the limit the button stays in view but can't be pressed; AddVariant checks the limit itself
  // as well.
  CreatorUI::Button(*variants_, "characters.phrases.anotherWay", ButtonVariant::Ghost, "add",
                    {this, &PhrasesPage::AddVariant}, ControlSize::Small, "characters.phrases.addVariant.tip")
      .SetInteractable(count < MostVariants);
  if (studio_->language() != QueltLoc::Language() || count == 1)
    CreatorUI::Hint(*variants_, "characters.phrases.variants.hint");
}

void PhrasesPage::BuildVariant(size_t variant) {
  Box& card = CreatorUI::Card(*variants_, "Variant" + std::to_string(variant), ColorRole::SurfaceRaised, 14, 14, 8);
  CreatorUI::PlainEdge(card);
  Box& row = CreatorUI::Row(card, "Top", 10, VoicedText::Height, Align::UpperLeft);
  // People count from 1 while the key counts from 0: the wording shown as 2 of "greeting" is
  // "greeting#1".
  Label& number = CreatorUI::Words(row, std::to_string(variant + 1), TextRole::BodySmall, ColorRole::TextMuted);
  Factory::Size(number, 18, 40, 0);
  // Copied, so that the field goes on writing the language it was built for.
  const std::string language = studio_->language();
  TextField& field = VoicedText{
      .voices = studio_->voices(),
      .place = PhrasePlace{Now()->id, variant}.Key(),
      .text = Now()->variants[variant].text,
      .language = language,
      .placeholder = "characters.phrases.words.placeholder",
      .play = {this, [this, variant] {
                 Say(variant);
               }}}.Add(row, card);
  // Add has to run first, since this part is only there afterwards. The 28 are the 18 of the
  // number and the 10 between it and the text.
  card.node().Child("Voice")->Get<RowLayout>()->SetPadding({28, 0, 0, 0});  // in line with the text
  Factory::FillWidth(CreatorUI::FieldBoxOf(field));
  field.limit = static_cast<int>(LongestWords);
  const auto write = [this, variant, language](const std::string& words) {
    const CharacterPhrase* phrase = Now();
    // Leaving a field reports its words once more. If they are already stored, or the wording is
    // gone, no change is made.
    if (!phrase || variant >= phrase->variants.size() || phrase->variants[variant].text.In(language) == words) return;
    // The key names phrase, wording and language, as in "greeting#1en", so typing in one field is
    // told apart from typing in another.
    studio_->document().Type(PhrasePlace{phrase->id, variant}.Key() + language,
                             [&](CharacterDef& open) { In(open).variants[variant].text.Set(language, words); });
    ShowWords(*Now());
  };
  // Spaces at the ends are kept while somebody types, since the next word may follow them. They go
  // when typing ends: "Hi " is stored like that at first and then as "Hi".
  field.changed.Listen(this, [write](const std::string& typed) { write(Text::IsBlank(typed) ? "" : typed); });
  field.ended.Listen(this, [write](const std::string& typed) { write(Text::Trim(typed)); });
  fields_.emplace_back(field);
  removes_.emplace_back(CreatorUI::IconButton(row, "Remove", "delete", "characters.phrases.removeVariant.tip",
                                              {this, [this, variant] { RemoveVariant(variant); }}, ControlSize::Small,
                                              ButtonVariant::Ghost));
}

// One way stays, and so do all while a voice has to find its place again.
void PhrasesPage::AllowRemoving() {
  for (const Ref<QueltButton>& remove : removes_) {
    // A redraw of the voices can come after the cards have been cleared, and removes_ is only
    // emptied by BuildVariants.
    if (!remove) continue;
    remove->node().SetActive(removes_.size() > 1);
    remove->SetInteractable(!studio_->voices().Busy());
  }
}

void PhrasesPage::AddVariant() {
  if (Now()->variants.size() >= MostVariants) return;
  studio_->document().Do([&](CharacterDef& open) { In(open).variants.emplace_back(); });
  // The row shows the number of wordings, so the list is drawn again too.
  BuildList();
  BuildVariants();
  // The new field has no position before the layout has run, and the scrolling needs one.
  Layout::Update();
  UI::QueltTabKey::ScrollIntoView(fields_.back()->node().Get<Box>(), 60);  // with its voice below it
  fields_.back()->StartTyping();
}

void PhrasesPage::RemoveVariant(size_t variant) {
  if (!Now() || variant >= Now()->variants.size()) return;  // it went while the menu was open
  studio_->document().Do([&](CharacterDef& open) {
    std::vector<PhraseVariant>& all = In(open).variants;
    // The wordings behind it move up by one. All cards are therefore built again, as their
    // handlers and keys hold the index.
    all.erase(all.begin() + static_cast<ptrdiff_t>(variant));
  });
  BuildList();
  BuildVariants();
}

void PhrasesPage::Say(size_t variant) { studio_->stage().Say(*Now(), variant, studio_->language()).Forget(); }

// The wording whose field has the keyboard, or the first one if none has.
size_t PhrasesPage::Writing() const {
  const auto writing = std::ranges::find_if(fields_, [](const Ref<TextField>& one) { return one && one->typing(); });
  return writing == fields_.end() ? 0 : static_cast<size_t>(writing - fields_.begin());
}

void PhrasesPage::Record() {
  VoiceHost& voices = studio_->voices();
  // Stopping comes first, so it works wherever the keyboard is by then.
  if (voices.IsRecording()) return voices.StopRecording();
  // Records for the wording that is being written, in the language of the page.
  voices.ToggleRecording(PhrasePlace{Now()->id, Writing()}.Key(), studio_->language());
}

}  // namespace Quelt::Creator
