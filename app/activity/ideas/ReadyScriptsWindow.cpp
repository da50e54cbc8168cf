/*
 * Shows the ready-made scripts as cards on one side and the questions of the picked one on the
 * other, and turns the answers into a new page of blocks. Pick starts the answers, each question
 * writes into them through Answer, and Refresh rewrites the sentence and decides whether the add
 * button works. Add then hands the answers to the script's build function and goes to the page
 * that comes out. The two filters outlive the window, while the search, the pick and the answers
 * belong to it. While something is being made, busy_ keeps Close from ending the window.
 */
#include "app/activity/ideas/ReadyScriptsWindow.h"

#include "app/blocks/pages/PageManager.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/interface/widgets/QueltTick.h"
#include "app/making/documents/FollowsDocuments.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/library/QueltModelBrowser.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/NewNumber.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/making/saving/SceneSaver.h"
#include "app/making/toolbox/RoomyFloor.h"
#include "app/space/elements/ElementName.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Ready = QueltReadyScripts;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

constexpr float Width = 1400, Height = 860, SetupWidth = 470, Notice = 3.5f, LongNotice = 8;  // the last two: seconds
// Two beside each other in a small window too.
constexpr Vector2 Cell{320, 0};

PerRun<Own<ReadyScriptsWindow>> open;
// The group and the ready filter are kept outside the window, so it opens again with the ones last
// used; the typed search is a member and starts empty.
PerRun<std::string> group{"all"};
PerRun<bool> onlyReady{false};

// The root of a script's words in the string table: the key itself is its name, ".line" its
// description and ".says" the start of its sentence keys.
std::string KeyOf(const Ready::Script& script) { return "ready." + script.id; }
std::string NameInSentence(const Ready::Slot& slot) { return QueltLoc::Get("ready.slot." + slot.key + ".a"); }

// The sentence label reads tags, so the words go through Plain before the colour tag is put around
// them.
std::string Coloured(const std::string& words, ColorRole role) {
  return "<color=" + UI::QueltTheme::ToHex(CreatorUI::C(role)) + ">" + UI::QueltChatWords::Plain(words) + "</color>";
}

}  // namespace

void ReadyScriptsWindow::Open() {
  // Kept in open before it is built, so that what runs during Build already finds the window
  // there.
  open = ::Make<ReadyScriptsWindow>();
  (*open)->Build();
}

void ReadyScriptsWindow::Close() {
  // Emptied by the exchange before the window dies at the end of this statement, so a second Close
  // on the way finds nothing to do. While busy_ it does nothing, which holds for the cancel button
  // too.
  if (*open && !(*open)->busy_) Own<ReadyScriptsWindow> last = std::exchange(*open, nullptr);
}

bool ReadyScriptsWindow::IsOpen() { return *open && (*open)->modal_->IsShown(); }

void ReadyScriptsWindow::Build() {
  modal_ = CreatorUI::MakeModal("QueltReadyScripts", "ready.title", Width, Height);
  modal_->Closing.Listen(Action<>(&ReadyScriptsWindow::Close));
  modal_->FillWindow();
  Node& body = modal_->body->node();
  Box& filters = CreatorUI::Row(body, "Filters", 8, 40);
  CreatorUI::SearchBox(filters,
                       {this,
                        [this](const std::string& typed) {
                          typed_ = typed;
                          Sift();
                        }},
                       UI::QueltPhoneSize::IsPhone() ? 220 : 300);
  const std::vector<const Script*> offered = Ready::Offered();
  // Makes one filter button. The id is captured by value, since it is needed at each click, long
  // after this call.
  const auto chip = [&](std::string id) {
    QueltButton& button = CreatorUI::Button(filters, "ready.group." + id, ButtonVariant::Secondary, {},
                                            {this,
                                             [this, id] {
                                               group = id;
                                               Sift();
                                             }},
                                            ControlSize::Small);
    // FillCards finds the selected chip by this name, so both must build it the same way.
    button.node().name = "Group_" + id;
    UI::QueltButtonGround::Set(button, UI::QueltButtonGround::Kind::Filter);
    chips_.emplace_back(button);
  };
  chip("all");
  for (const std::string_view id : Ready::Groups) {
    // A group without a single offered script gets no chip, as its list would be empty.
    if (std::ranges::any_of(offered, [&](const Script* script) { return script->group == id; })) chip(std::string(id));
  }
  CreatorUI::Spring(filters);
  ready_ = CreatorUI::Button(filters, "ready.onlyReady", ButtonVariant::Secondary, {},
                             {this,
                              [this] {
                                onlyReady = !*onlyReady;
                                Sift();
                              }},
                             ControlSize::Small, "ready.onlyReady.tip");
  ready_->node().name = "OnlyReady";
  UI::QueltButtonGround::Set(UI::QueltTick::Add(*ready_), UI::QueltButtonGround::Kind::Filter);

  Box& split = CreatorUI::Row(body, "Split", 28, -1, Align::UpperLeft);
  split.node().Get<RowLayout>()->SetExpand(false, true);
  Factory::Size(split, -1, -1, 1, 1);
  const CreatorUI::List list = CreatorUI::Scroll(split, "List");
  Factory::Size(list.view.node(), -1, -1, 1, 1);
  list.content.node().Get<ColumnLayout>()->SetPadding({0, 0, 4, 8});  // a card under the pointer grows
  cards_ = list.content;
  setup_ = CreatorUI::Card(split, "Setup", ColorRole::SurfaceRaised, 14, 18, 12);
  Factory::Size(*setup_, SetupWidth, -1, 0, 1);

  // The footer comes before the first filling, because FillSetup and Refresh write to note_ and
  // add_, just as FillCards needs the chips and ready_.
  Node& footer = modal_->footer->node();
  note_ = CreatorUI::Words(footer, "", TextRole::BodySmall, ColorRole::TextSecondary);
  Factory::Size(*note_, -1, 24, 1);
  CreatorUI::Button(footer, "common.cancel", ButtonVariant::Secondary, {}, Action<>(&ReadyScriptsWindow::Close));
  add_ = CreatorUI::Button(footer, "ready.add", ButtonVariant::Primary, "add", {this, [this] { Add().Forget(); }});
  add_->node().name = "ready.add";
  FollowsDocuments::On(*cards_, {this, &ReadyScriptsWindow::FillCards});  // some need a quiz, or an item
  FollowsDocuments::On(*setup_, {this, &ReadyScriptsWindow::FillSetup});
  FillCards();
  FillSetup();
  modal_->Show(true);
  UI::QueltStagger::Play(&cards_->node(), 14, 0.018f);
}

// ---- the list

void ReadyScriptsWindow::Sift() {
  // A changed filter gives another list, so the old scroll position would point at unrelated
  // cards. FillCards alone leaves the position, as it also runs after a pick.
  cards_->node().Above<ScrollView>()->SetPosition({0, 1});
  FillCards();
}

void ReadyScriptsWindow::FillCards() {
  CreatorUI::Clear(*cards_);
  for (const Ref<QueltButton>& chip : chips_) chip->SetSelected(chip->node().name == "Group_" + *group);
  ready_->SetSelected(*onlyReady);
  std::vector<const Script*> seen = Ready::Offered();
  // A script goes when it is of another group, when only ready ones are wanted and the scene lacks
  // something for it, or when the search finds neither its name nor its line.
  std::erase_if(seen, [&](const Script* script) {
    return (*group != "all" && script->group != *group) || (*onlyReady && Ready::Missing(*script)) ||
           !(CreatorUI::Finds(QueltLoc::Get(KeyOf(*script)), typed_) ||
             CreatorUI::Finds(QueltLoc::Get(KeyOf(*script) + ".line"), typed_));
  });
  // Those found by name come before those found only by their line, each part in its old order:
  // with A and C found by line and B and D by name, it becomes B, D, A, C. As the cards are placed
  // group by group, this shows within a group.
  std::ranges::stable_partition(
      seen, [&](const Script* script) { return CreatorUI::Finds(QueltLoc::Get(KeyOf(*script)), typed_); });
  if (seen.empty()) CreatorUI::Hint(*cards_, "ready.noneFound");
  // The order of Groups is the order on screen. A script whose group is not listed there gets
  // neither a chip nor a card.
  for (const std::string_view id : Ready::Groups) {
    if (std::ranges::none_of(seen, [&](const Script* script) { return script->group == id; })) continue;
    // With one group chosen its chip already names it, so the heading is only for the full list.
    if (*group == "all") CreatorUI::Overline(*cards_, "ready.group." + std::string(id));
    Box& grid = CreatorUI::Grid(*cards_, "Group_" + std::string(id), Cell, 12);
    for (const Script* script : seen) {
      if (script->group == id) AddCard(grid, *script);
    }
  }
}

void ReadyScriptsWindow::AddCard(Node& grid, const Script& script) {
  Box& card = CreatorUI::Card(grid, "Script_" + script.id, ColorRole::SurfaceSunken, 12, 14, 4);
  // Compared by address: picked_ outlives many refills, so Offered has to point at the same script
  // objects each time.
  if (picked_ == &script) ShowChosen(card);
  Box& top = CreatorUI::Row(card, "Top", 10, 30);
  CreatorUI::Icon(top, script.icon, 24, ColorRole::TextSecondary);
  Factory::Size(CreatorUI::Label(top, KeyOf(script), TextRole::BodyStrong), -1, 26, 1);
  const Slot* missing = Ready::Missing(script);
  CreatorUI::Label(card, KeyOf(script) + ".line", TextRole::Caption, ColorRole::TextSecondary)
      .SetWrap(true)
      .SetMaxLines(2);
  // A script that lacks something can still be picked; its question then offers a way to get what
  // is missing.
  if (missing) CreatorUI::Label(card, "ready.needs", TextRole::Caption, ColorRole::Warning, {NameInSentence(*missing)});
  Image& face = *card.node().Get<Image>();
  UI::QueltCardFeel::Press(card, face).clicked.Listen(Action<>(this, [this, &script] { Pick(script); }));
}

void ReadyScriptsWindow::Pick(const Script& script) {
  // The exchange gives back the former pick, so a click on the same card keeps what was answered,
  // while another script begins with its own start answers. Both must be settled before the two
  // fillings below, which read them.
  if (std::exchange(picked_, &script) != &script) chosen_ = Ready::Start(script);  // else the answers stay
  FillCards();
  FillSetup();
  UI::QueltUISound::Play(UI::QueltUICue::Open);
}

// ---- its questions

void ReadyScriptsWindow::FillSetup() {
  CreatorUI::Clear(*setup_);
  // The label went with the cleared content. Refresh takes a null sentence_ as a sign that there
  // is nothing to write.
  sentence_ = nullptr;
  if (!picked_) {
    CreatorUI::EmptyState(*setup_, "bolt", "ready.pick", "ready.pick.line", 420);
    note_->SetText("");
    add_->SetInteractable(false);
    return;
  }
  Box& head = CreatorUI::Row(*setup_, "Head", 10, 30);
  CreatorUI::Icon(head, picked_->icon, 26, ColorRole::TextSecondary);
  Factory::Size(CreatorUI::Label(head, KeyOf(*picked_), TextRole::Subheading), -1, 28, 1);
  Box& says = CreatorUI::Card(*setup_, "Says", ColorRole::SurfaceSunken, 10, 12, 0);
  sentence_ = CreatorUI::Words(says, "");
  sentence_->SetWrap(true).SetTags(true);
  const CreatorUI::List questions = CreatorUI::Scroll(*setup_, "Questions");
  Factory::Size(questions.view.node(), -1, -1, 1, 1);
  for (const Slot& slot : picked_->slots) {
    // A choice of which only one can run here is not asked: with two choices and one that runs,
    // the size is 1 and the question is left out. Picks and typed answers have no choices and pass
    // this test.
    const bool open = slot.choices.empty() || Ready::ChoicesOf(*picked_, slot).size() > 1;
    if (open && Ready::Shown(*picked_, slot, chosen_)) Question(questions.content, slot);
  }
  // Last, because PickQuestion may have filled in an answer by itself, which the sentence and the
  // add button have to take into account.
  Refresh();
}

// Stores an answer and picks the smaller update that is enough. A choice can show or hide other
// questions, so it rebuilds them all; a typed text that nothing is linked to only refreshes the
// sentence, so the field being typed in stays.
void ReadyScriptsWindow::Answer(const Slot& slot, const std::string& value) {
  chosen_[slot.key] = value;
  bool others = !slot.choices.empty();
  for (const Slot& other : picked_->slots) {
    // What was picked under the old answer may not be on offer under the new one, so it is
    // forgotten. The "|| true" asks for a rebuild even if nothing was stored yet, since the
    // options change all the same.
    if (other.linkedTo == slot.key) others = chosen_.erase(other.key) || true;
  }
  if (others)
    FillSetup();
  else
    Refresh();
}

void ReadyScriptsWindow::Question(Node& parent, const Slot& slot) {
  const std::string key = "ready.slot." + slot.key;
  Box& column = CreatorUI::Column(parent, "Slot_" + slot.key, 6);
  FieldName(column, key);
  if (slot.IsPick()) return PickQuestion(column, slot);
  const std::string value = chosen_[slot.key];
  if (slot.choices.empty()) {
    // The slot is captured by reference; it lies in the script, not in the window, so it outlasts
    // the rebuilt questions.
    const Action<const std::string&> typed{this, [this, &slot](const std::string& text) { Answer(slot, text); }};
    TextField& field = slot.number ? CreatorUI::Field(column, {}, value, typed, 120, true)
                                   : CreatorUI::Area(column, key, value, typed, 72);
    // The field's changes are heard as well, so the sentence and the add button follow the text.
    field.changed.Listen(typed);
    return;
  }
  const std::vector<std::string> choices = Ready::ChoicesOf(*picked_, slot);
  std::vector<std::string> words;
  // Slot "x" with choice "y" reads its words from "ready.choice.x.y". The words keep the order of
  // choices, because the control answers with a position that is looked up in choices.
  for (const std::string& choice : choices) words.push_back("ready.choice." + slot.key + "." + choice);
  CreatorUI::Choice(column, "Choice", CreatorUI::Keys(words.begin(), words.end()),
                    CreatorLists::PlaceIn(choices, value),
                    {this, [this, &slot, choices](int at) { Answer(slot, choices[static_cast<size_t>(at)]); }});
}

void ReadyScriptsWindow::PickQuestion(Node& column, const Slot& slot) {
  // The answers so far go along, because a linked slot offers only what fits the answer it is
  // linked to.
  CreatorPick::Options options = Ready::OptionsOf(slot, chosen_);
  if (options.empty()) return Nothing(column, slot);
  std::string& value = chosen_[slot.key];
  // A single option is taken without asking. This writes into chosen_ itself, and has to happen
  // before the options are moved into the field below.
  if (options.size() == 1 && value.empty()) value = options.front().id;
  Box& row = CreatorUI::Row(column, "Pick", 8, 40);
  QueltButton& pick = CreatorPick::Field(row, std::move(options), value,
                                         {this, [this, &slot](const std::string& id) { Answer(slot, id); }});
  Factory::Size(pick, -1, 40, 1);
  if (value.empty()) pick.label->SetText(QueltLoc::Get("ready.choose"));
  if (!slot.makes.empty()) {
    CreatorUI::IconButton(row, "Make", "add", "ready.make." + slot.makes,
                          {this, [this, &slot] { Make(slot).Forget(); }}, ControlSize::Small, ButtonVariant::Secondary);
  }
}

// Stands in for a pick that has no options. What can be made on the spot gets a button for that,
// ahead of any place to go to; a slot with neither shows just the words.
void ReadyScriptsWindow::Nothing(Node& column, const Slot& slot) {
  Box& card = CreatorUI::Card(column, "None", ColorRole::SurfaceSunken, 10, 12, 8);
  CreatorUI::Label(card, "ready.none." + slot.key, TextRole::BodySmall, ColorRole::TextSecondary).SetWrap(true);
  if (!slot.makes.empty()) {
    CreatorUI::Button(card, "ready.make." + slot.makes, ButtonVariant::Secondary, "add",
                      {this, [this, &slot] { Make(slot).Forget(); }}, ControlSize::Small)
        .node()
        .name = "Make";
  } else if (!slot.goes.empty()) {
    CreatorUI::Button(card, "ready.go." + slot.key, ButtonVariant::Secondary, "arrow_forward",
                      Action<>([where = slot.goes] { Go(where); }), ControlSize::Small)
        .node()
        .name = "Go";
  }
}

void ReadyScriptsWindow::Refresh() {
  if (!picked_ || !sentence_) return;
  std::string key = KeyOf(*picked_) + ".says";
  for (const Slot& slot : picked_->slots) {
    // Each choice becomes part of the key, in the order of the slots: script "s" with choices
    // answered "a" and "b" reads "ready.s.says.a.b". So the string table needs a sentence for each
    // combination that can come up.
    if (!slot.choices.empty()) key += "." + chosen_[slot.key];
  }
  std::string sentence = QueltLoc::Get(key);
  for (const Slot& slot : picked_->slots) {
    const std::string& value = chosen_[slot.key];
    // The other answers are put in where the sentence has the slot's key in braces. One still open
    // shows the muted name of what is asked, so the sentence reads whole from the start.
    sentence = Text::Replace(sentence, "{" + slot.key + "}",
                             value.empty() ? Coloured(NameInSentence(slot), ColorRole::TextMuted)
                                           : Coloured(Ready::WordsOf(slot, value, chosen_), ColorRole::Accent));
  }
  sentence_->SetText(sentence);
  const Slot* waiting = Ready::Waiting(*picked_, chosen_);
  // Make calls Refresh with busy_ set to block adding, and clears it before the questions are
  // filled again.
  add_->SetInteractable(!waiting && !busy_);
  note_->SetText(waiting ? QueltLoc::Get("ready.waiting", {NameInSentence(*waiting)}) : QueltLoc::Get("ready.adds"));
}

// ---- what its buttons do

Task<> ReadyScriptsWindow::Add() {
  // Asked again here, though the button is off in these cases, since build gets the answers as
  // they are.
  if (!picked_ || busy_ || Ready::Waiting(*picked_, chosen_)) co_return;
  Ref<PageData> page;
  // Whatever building throws is logged and leaves page empty, so it ends in the same notice as a
  // page that was not made. The window then stays open with its answers.
  try {
    page = QueltFlowWriter::AddPage(Ready::PageName(*picked_, chosen_), picked_->build(chosen_), true);
  } catch (...) {
    LogEscaped("A ready-made script", std::current_exception());
  }
  if (!page) co_return QueltToasts::ShowKey("ready.add.failed", ToastKind::Error, Notice);
  // This gives up the window, so from here on only the local page and static calls are used.
  Close();
  PageManager::Instance->SwitchToPage(*page);
  QueltToasts::ShowKey("ready.added", ToastKind::Success, LongNotice);
}

// Beside what stands there, where one can walk.
Task<> ReadyScriptsWindow::Make(Slot slot) {
  if (busy_) co_return;
  // Tells after the waits whether the window still exists; until that is checked no member may be
  // touched.
  const Ref<ReadyScriptsWindow> self(this);
  busy_ = true;
  Refresh();
  constexpr Vector3 Barrier{2, 1.8f, 0.7f};  // metres; nothing else that is made here is wider
  const CreatorEdit::Spot spot = CreatorEdit::NewSpot(5, 0);
  const std::string name = NewName("ready.new." + slot.makes, QueltRecords::All(slot.makes),
                                   [](const RuntimeMadeObject* one) { return ElementName::Of(*one); });
  // A gate starts as a closed barrier; other kinds begin with nothing but their name.
  Json block{{"name", name}};
  if (slot.makes == "gate") block.update({{"kind", "barrier"}, {"starts", "closed"}});
  // It is turned half round from the spot's heading: a heading of 90 gives 270.
  const Ref<RuntimeMadeObject> made = co_await QueltRecords::Create(
      slot.makes, std::move(block), name, RoomyFloor::Near(spot.place, Barrier, nullptr, spot.heading),
      Quaternion::Around(Up, spot.heading + 180));
  if (made && SceneSaver::Instance) co_await SceneSaver::Instance->SaveLatest();  // which says itself why it fails
  if (!self) co_return;
  busy_ = false;
  if (made)
    chosen_[slot.key] = made->objectApiID;
  else
    QueltToasts::ShowKey("ready.make.failed", ToastKind::Error, Notice);
  // The new thing may be just what other cards were lacking, so their notes are renewed too.
  FillCards();
  FillSetup();
}

// Takes its own copy of the text, because Close ends the window and the button that asked.
void ReadyScriptsWindow::Go(std::string where) {
  Close();
  constexpr std::string_view InLibrary = "library:";
  // "library:x" opens the library at "x". It is tested first, so that the workspace with the
  // blocks is closed only for the places in the scene.
  if (where.starts_with(InLibrary)) return QueltLibrary::Open(std::string_view(where).substr(InLibrary.size()));
  if (CommandsManager::Instance) CommandsManager::Instance->Close();
  if (where != "catalogue") return QueltEditRail::GoTo(where);
  // The model browser opens only if editing could be started.
  if (QueltEditRail::StartEditing()) UI::QueltModelBrowser::Open();
}

}  // namespace Quelt::Creator
