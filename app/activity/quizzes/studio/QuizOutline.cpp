/*
 * Shows a quiz as a list of rows for sections, questions and pools, and carries out the commands
 * that add, copy, move or remove them. Edits, changes of the selection and of the language lead to
 * Follow, which works out one Look per row and rebuilds only the rows whose Look differs. Commands
 * run the other way: they change the quiz inside document().Do and then choose the result through
 * the studio or scroll to it with ShowChosen. The rows of the last Follow are shared state:
 * dragging, scrolling and removing read them to find neighbours, so they must match the list on
 * screen.
 */
#include "app/activity/quizzes/studio/QuizOutline.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/studio/QuizFlow.h"
#include "app/activity/quizzes/studio/QuizRowsWindow.h"
#include "app/activity/quizzes/studio/QuizStudio.h"
#include "app/activity/quizzes/studio/QuizVoices.h"
#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/RowTools.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/lists/QueltReorder.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltReorder, UI::QueltToasts, UI::ToastKind;

namespace {

constexpr float RowHeight = 42, SectionHeight = 34, Indent = 22;
constexpr float MoreWidth = 32;  // of the button with the menu of a question

// Chooses what its row stands for; the other button opens the menu.
class QuizOutlineRow final : public Component, public ClickHandler {
 public:
  Ref<QuizStudio> studio;
  // The id of an item, or for a section the text from QuizStudio::SectionWord; it is passed to
  // Select as it stands.
  std::string what;
  // Called at each right click, so the entries fit the quiz at that moment. Section rows leave it
  // empty and have no menu.
  CreatorUI::MenuItems menu;
  void OnPointerClick(PointerEvent& event) override {
    // A row that is being dragged to another place must not be chosen by letting it go.
    if (event.dragging || !studio) return;
    // Choosing comes before the menu, because entries such as Move, Duplicate and Remove act on
    // the studio's selection and not on the row that was clicked.
    studio->Select(what);
    if (event.button == PointerEvent::Right && menu) QueltContextMenu::Open(event.position, menu());
  }
};

}  // namespace

QuizOutline::QuizOutline(QuizStudio& studio) : studio_(studio) {
  Build();
  Studio& window = studio.window();
  const auto onItem = [this] { return studio_->Item() != nullptr; };
  window.Let(Studio::Add, {this, [this] {
                             const QuizItem* item = studio_->Item();
                             // The new question takes the type of the chosen one; with a pool, a
                             // section or nothing chosen it is "single".
                             AddQuestion(item && !item->IsPool() ? item->type : "single");
                           }});
  window.Let(Studio::Up, {this, [this] { Move(-1); }}, onItem);
  window.Let(Studio::Down, {this, [this] { Move(1); }}, onItem);
  window.Let(Studio::Double, {this, &QuizOutline::Duplicate}, [this] {
    const QuizItem* item = studio_->Item();
    return item && !item->IsPool();
  });
  // Also on for a chosen link, which Remove handles before it looks at items.
  window.Let(Studio::Remove, {this, &QuizOutline::Remove}, [this] { return studio_->Item() || studio_->Link(); });
  window.search().changed.Listen(Action<const std::string&>(this, [this](const std::string& typed) {
    // Trimmed, so that blanks alone count as no search and all rows stay.
    search_ = Text::Trim(typed);
    Follow();
  }));
  studio.document().Edited.Listen(this, &QuizOutline::FollowWords);
  // Nothing tells here which question is affected, so every remembered verdict goes, unlike in
  // FollowWords.
  studio.Looked.Listen(this, [this] {
    unfinished_.clear();
    Follow();
    // The exchange stores the new selection and returns the old one, so the list scrolls only when
    // the choice has changed. Without this, each refresh would pull the list back from where the
    // user had scrolled.
    if (std::exchange(chosen_, studio_->selected()) != studio_->selected()) ShowChosen();
  });
  QueltLoc::Changed().Listen(this, &QuizOutline::Follow);
  Follow();
}

void QuizOutline::Build() {
  Node& foot = studio_->window().listFoot().node();
  const bool fingers = DeviceManager::IsMobile();  // all in one row there, and what is rare in a menu
  // On mobile this row also becomes the place of the rare buttons below; elsewhere the main button
  // stands in the foot itself and they get a row of their own.
  Node& first = fingers ? CreatorUI::Row(foot, "More", 8, 44).node() : foot;
  QueltButton& add = CreatorUI::Button(first, "quiz.addQuestion", ButtonVariant::Primary, "add", {},
                                       ControlSize::Medium, "quiz.addQuestion.tip");
  Factory::FillWidth(add);
  add.clicked.Listen(this,
                     [this, &add] { studio_->PickType(add.node().Need<Box>(), {this, &QuizOutline::AddQuestion}); });
  Node& more = fingers ? first : CreatorUI::Row(foot, "More", 4, 32).node();
  // Collected so that RowTools can put exactly these in the menu on mobile, and not the main
  // button beside them.
  std::vector<QueltButton*> rare;
  const auto small = [&](const char* key, const char* icon, auto act) {
    rare.push_back(&CreatorUI::Button(more, key, ButtonVariant::Ghost, icon, {this, act}, ControlSize::Small,
                                      std::string(key) + ".tip"));
    Factory::FillWidth(*rare.back());
  };
  small("quiz.paste", "content_paste", &QuizOutline::PasteRows);
  small("quiz.addSection", "create_new_folder", &QuizOutline::AddSection);
  small("quiz.addPool", "shuffle", &QuizOutline::AddPool);
  if (!fingers) return;
  RowTools::InMenu(more, rare);
  // The rare buttons were made small, so on mobile the height of the row, 44, is set for all
  // buttons in it, after the menu has been arranged.
  for (::Button* button : more.AllBelow<::Button>()) Factory::Size(*button, -1, 44);
}

// ---- what it shows

void QuizOutline::FollowWords(const std::string& place) {
  // The place begins with the id of the item, up to the first slash: "q7/text" and "q7" both drop
  // only the verdict on q7. An empty place names no item, so all verdicts are dropped.
  if (place.empty())
    unfinished_.clear();
  else
    unfinished_.erase(place.substr(0, place.find('/')));
  Follow();
}

// Validates a question once and remembers the answer until FollowWords or a change of view drops
// it, so that typing in one question doesn't validate all the others. The answer also depends on
// whether the quiz is graded, so a change of that has to empty the whole store and not just one
// entry.
bool QuizOutline::Unfinished(const QuizItem& item) {
  const auto known = unfinished_.find(item.id);
  if (known != unfinished_.end()) return known->second;
  const IQuestionType* type = QuestionTypes::Get(item.type);
  // A question of an unknown type, or in a quiz that isn't graded, counts as finished and isn't
  // validated.
  return unfinished_[item.id] = type && studio_->quiz().IsGraded() && !type->Validate(item).empty();
}

// Gathers what a row displays. Follow compares these values to decide what to redraw, so anything
// new that a row shows has to be part of Look, or it will not refresh. The row must come from the
// quiz as it is now, since its section and item are taken as found.
QuizOutline::Look QuizOutline::LookOf(const QuizParts::Row& row) {
  const QuizDef& quiz = studio_->quiz();
  Look look{.row = row};
  if (row.item.empty()) {
    const auto section = std::ranges::find(quiz.sections, row.section, &QuizSection::id);
    look.words = QuestionTypes::Say(section->title, studio_->language());
    if (look.words.empty()) look.words = QueltLoc::Get("quiz.section.unnamed");
    look.selected = studio_->selected() == QuizStudio::SectionWord(row.section);
    return look;
  }
  const QuizItem& item = *quiz.Item(row.item);
  look.selected = studio_->selected() == item.id;
  // Pools leave here, before the check for unfinished questions; their words are made from the
  // number drawn and the size of the pool.
  if (item.IsPool()) {
    look.icon = "shuffle";
    look.words = QueltLoc::Get("quiz.pool.row", {item.draw, item.pool.size()});
    return look;
  }
  const IQuestionType* type = QuestionTypes::Get(item.type);
  look.icon = type ? type->Icon() : "help";
  look.words = QuestionTypes::Say(item.text, studio_->language());
  if (look.words.empty()) look.words = QueltLoc::Get("quiz.question.empty");
  look.unfinished = Unfinished(item);
  return look;
}

std::vector<QuizOutline::Look> QuizOutline::Looks() {
  std::vector<Look> looks;
  for (const QuizParts::Row& row : QuizParts::Rows(studio_->quiz())) {
    Look look = LookOf(row);
    // While searching, section rows drop out and only items with matching words remain. The match
    // uses the words on display, so an empty question is found by its substitute text. Numbers
    // were given before this filter, so a hit keeps its number.
    const bool found = search_.empty() || (!row.item.empty() && CreatorUI::Finds(look.words, search_));
    if (found) looks.push_back(std::move(look));
  }
  return looks;
}

// Rows that look the same stay as they are: with 300 questions, one letter changes one of them.
void QuizOutline::Follow() {
  CreatorUI::OfferSearch(studio_->window().search(), studio_->quiz().items.size());
  const std::vector<Look> looks = Looks();
  // The "#" keeps the key of a section apart from an item with the same id.
  const auto keyOf = [](const Look& look) { return look.row.item.empty() ? "#" + look.row.section : look.row.item; };
  std::map<std::string, Shown> before;
  bool moved = false;  // the chosen one, to another section
  // The same keys in the same order, as after typing in a question: rows are then updated in
  // place. Otherwise the old ones go into a map by key, are taken out again where still wanted,
  // and what is left there at the end is destroyed.
  const bool sameRows =
      std::ranges::equal(looks, rows_, {}, keyOf, [&](const Shown& shown) { return keyOf(shown.look); });
  if (!sameRows) {
    for (Shown& shown : rows_) before.emplace(keyOf(shown.look), std::move(shown));
    rows_.clear();
  }
  for (size_t i = 0; i < looks.size(); ++i) {
    const Look& look = looks[i];
    Shown shown;
    if (sameRows) {
      shown = rows_[i];
    } else if (const auto known = before.find(keyOf(look)); known != before.end()) {
      shown = std::move(known->second);
      before.erase(known);
    }
    if (!shown.box || shown.look != look) {
      // Indent and drag group are fixed when a box is made, so a row that changes its pool or
      // section needs a new box. For other changes only the contents are replaced.
      const bool newGroup =
          !shown.box || shown.look.row.pool != look.row.pool || shown.look.row.section != look.row.section;
      if (newGroup && shown.box) {
        moved |= look.selected;
        DestroyNow(shown.box->node());
      }
      if (newGroup) shown.box = MakeRow(look);
      CreatorUI::Clear(*shown.box);
      if (look.row.item.empty())
        FillSection(*shown.box, look);
      else
        FillItem(*shown.box, look);
      shown.look = look;
    }
    // Moves wanted rows to the front one by one, which pushes the discarded ones behind them. When
    // A goes from A, B, C, B is set to 0 and C to 1, giving B, C, A, and then A is destroyed.
    if (shown.box->node().index() != static_cast<int>(i)) shown.box->node().SetIndex(static_cast<int>(i));
    if (sameRows)
      rows_[i] = std::move(shown);
    else
      rows_.push_back(std::move(shown));
  }
  for (const auto& [key, gone] : before) {
    if (gone.box) DestroyNow(gone.box->node());
  }
  // Only now is the list of rows complete, which ShowChosen searches. The moved row is in it and
  // selected, so this doesn't lead into Follow again.
  if (moved) ShowChosen();
}

void QuizOutline::ShowChosen() {
  const auto find = [this] { return std::ranges::find_if(rows_, [](const Shown& one) { return one.look.selected; }); };
  auto chosen = find();
  // The search hides the chosen item or section, so the search is given up. A chosen link has no
  // row and leaves the search alone.
  if (chosen == rows_.end() && !search_.empty() && (studio_->Item() || studio_->Section())) {
    studio_->window().search().SetQuietly("");  // a new one has none of the words that were looked for
    search_.clear();
    Follow();
    // Follow may have rebuilt the rows, so the earlier iterator can't be used any more.
    chosen = find();
  }
  if (chosen == rows_.end() || !chosen->box) return;
  Layout::Update();  // it may be new
  UI::QueltTabKey::ScrollIntoView(chosen->box.Get(), 0);
}

// Makes the bare row with its handlers; FillSection or FillItem adds the contents, which Follow
// may clear and fill again while the row stays.
Box& QuizOutline::MakeRow(const Look& look) {
  const bool section = look.row.item.empty();
  const std::string name = section ? "Section_" + look.row.section : "Item_" + look.row.item;
  Box& plate = Factory::Rect(studio_->window().list(), name);
  plate.node().Add<Image>([](Image& image) { image.SetColor({0, 0, 0, 0}); });
  // The left margin is 8, and 8 + 22 = 30 for a question inside a pool.
  Factory::Row(plate, 7, {look.row.pool.empty() ? 8 : 8 + Indent, 4, 4, 4}, Align::MiddleLeft);
  Factory::Size(plate, -1, -1, 1).SetMinHeight(section ? SectionHeight : RowHeight);  // questions may have two lines
  plate.node().Add<::Button>([](::Button& button) { button.tinted = false; });        // for the keys
  plate.node().Add<QuizOutlineRow>([&](QuizOutlineRow& row) {
    row.studio = *studio_;
    row.what = section ? QuizStudio::SectionWord(look.row.section) : look.row.item;
    if (!section) row.menu = [this, id = look.row.item] { return Menu(id); };
  });
  if (!section) LetMove(plate, look.row);
  return plate;
}

// Lets a row be dragged among its own kind only: questions of a pool within that pool, other items
// within their section. The prefixes keep a section and a pool with the same id in separate
// groups. The row is captured by value, as the handler outlives the call.
void QuizOutline::LetMove(Box& box, const QuizParts::Row& row) {
  if (row.pool.empty()) {
    QueltReorder::On(&box, "s:" + row.section,
                     {this, [this, row](int from, int to) {
                        const auto [was, now] = AmongAll(row, from, to);
                        studio_->document().Do([&](QuizDef& quiz) { QuizParts::Reorder(quiz, row.section, was, now); });
                      }});
  } else {
    QueltReorder::On(&box, "p:" + row.pool, {this, [this, row](int from, int to) {
                                               const auto [was, now] = AmongAll(row, from, to);
                                               studio_->document().Do([&](QuizDef& quiz) {
                                                 QuizParts::ReorderPool(quiz, row.pool, was, now);
                                               });
                                             }});
  }
}

// A search leaves only some of the rows to be dragged.
std::pair<int, int> QuizOutline::AmongAll(const QuizParts::Row& row, int from, int to) const {
  const auto beside = [&](const QuizParts::Row& one) {
    return !one.item.empty() && one.section == row.section && one.pool == row.pool;
  };
  // Translates positions among the visible rows into positions among all rows of the group, by way
  // of the ids. If a search leaves b and d of a, b, c, d, e, then dragging from 0 to 1 becomes
  // from 1 to 3.
  std::vector<std::string> shown, all;
  for (const Shown& one : rows_) {
    if (beside(one.look.row)) shown.push_back(one.look.row.item);
  }
  for (const QuizParts::Row& one : QuizParts::Rows(studio_->quiz())) {
    if (beside(one)) all.push_back(one.item);
  }
  const auto place = [&](int at) {
    return std::cmp_less(at, shown.size())
               ? static_cast<int>(std::ranges::find(all, shown[static_cast<size_t>(at)]) - all.begin())
               : -1;
  };
  return {place(from), place(to)};
}

namespace {

// Tags are off, so that markup typed into a question shows as plain text, and the label takes no
// pointer, so that clicks reach the row.
Label& Line(Node& row, std::string_view words, TextRole role, ColorRole colour) {
  Label& label = CreatorUI::Words(row, words, role, colour);
  label.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  label.pointerTarget = false;
  return label;
}

// Has to be called before the row's other parts are added, so that the plate lies behind them.
void Mark(Box& row) {
  Image& plate = Factory::Panel(row, "Chosen", ColorRole::Transparent, 10);
  // This is the free function of the namespace, not the method that scrolls to the chosen row.
  Creator::ShowChosen(plate.node());
  plate.pointerTarget = false;
  CreatorUI::Loose(plate);
  Factory::Stretch(plate.box());
}

}  // namespace

void QuizOutline::FillSection(Box& box, const Look& look) {
  if (look.selected) Mark(box);
  Factory::FillWidth(Line(box, Text::Upper(look.words), TextRole::Overline,
                          look.selected ? ColorRole::Accent : ColorRole::TextSecondary));
}

void QuizOutline::FillItem(Box& box, const Look& look) {
  if (look.selected) Mark(box);
  const ColorRole tone = look.selected ? ColorRole::TextPrimary : ColorRole::TextSecondary;
  // Zero stands for a row without a number.
  if (look.row.number) {
    Label& number = Line(box, std::to_string(look.row.number), TextRole::BodySmall, ColorRole::TextMuted);
    number.SetAlign(AlignX::Left, AlignY::Middle);  // below the section's title
    Factory::Size(number, 20, -1, 0);
  }
  Image& icon = CreatorUI::Icon(box, look.icon, 18, look.selected ? ColorRole::Accent : ColorRole::TextSecondary);
  icon.pointerTarget = false;
  Factory::Size(icon, 20, 20, 0);
  // On two lines one sees which question it is, also where they begin alike.
  Label& words = Line(box, look.words, TextRole::BodySmall, tone);
  // Undoes the single line that Line has set.
  words.SetWrap(true).SetMaxLines(2);
  Factory::FillWidth(words);
  if (look.unfinished) Factory::Size(CreatorUI::Icon(box, "error", 18, ColorRole::Warning), 20, 20, 0);
  // Whether chosen or not, the words keep their lines.
  if (look.selected)
    CreatorUI::MoreMenu(box, [this, id = look.row.item] { return Menu(id); }, "quiz.item.more.tip");
  else
    Factory::Size(Factory::Rect(box, "MorePlace"), MoreWidth, 1, 0);
}

// ---- what can be done with a question

std::vector<QueltContextMenu::Item> QuizOutline::Menu(const std::string& id) {
  using Item = QueltContextMenu::Item;
  // Up, down, duplicate and delete act on the selection, while copy, paste and moving to a section
  // use the id. Both agree because a right click chooses the row first and the menu button exists
  // only on the chosen row.
  const QuizDef& quiz = studio_->quiz();
  const QuizItem* item = quiz.Item(id);
  if (!item) return {};
  std::vector<Item> items{Item::Keyed("quiz.item.up", "arrow_upward", {this, [this] { Move(-1); }}),
                          Item::Keyed("quiz.item.down", "arrow_downward", {this, [this] { Move(1); }})};
  if (!item->IsPool()) {
    items.push_back(Item::Keyed("quiz.item.duplicate", "library_add", {this, &QuizOutline::Duplicate}));
    items.push_back(Item::Keyed("quiz.item.copy", "content_copy", {this, [this, id] {
                                                                     // Looked up again on the click, since the quiz may
                                                                     // have changed while the menu was open.
                                                                     if (const QuizItem* open =
                                                                             studio_->quiz().Item(id))
                                                                       Clipboard = Record::Write(*open);
                                                                     QueltToasts::ShowKey("quiz.item.copied");
                                                                   }}));
  }
  if (!Clipboard->empty())
    items.push_back(Item::Keyed("quiz.item.paste", "content_paste", {this, [this, id] { Paste(id); }}));
  if (quiz.sections.size() > 1) {
    std::vector<Item> sections;
    for (const QuizSection& section : quiz.sections) {
      // Its own section is no target, so with three sections two are offered.
      if (item->section == section.id) continue;
      const std::string title = QuestionTypes::Say(section.title, studio_->language());
      sections.push_back(Item::Literal(title.empty() ? QueltLoc::Get("quiz.section.unnamed") : title, "folder",
                                       {this, [this, id, to = section.id] {
                                          studio_->document().Do([&](QuizDef& open) {
                                            if (QuizItem* moved = open.Item(id)) moved->section = to;
                                          });
                                          ShowChosen();
                                        }}));
    }
    items.push_back(Item::Sub("quiz.item.moveTo", "drive_file_move", std::move(sections)));
  }
  items.push_back(Item::Line());
  items.push_back(Item::Keyed("quiz.item.delete", "delete", {this, &QuizOutline::Remove}, true));
  return items;
}

void QuizOutline::AddQuestion(const std::string& type) {
  std::string added;
  // Copied before the edit, so that the new question goes by the place that was chosen when the
  // command began.
  const std::string section = studio_->CurrentSection(), after = studio_->selected();
  // The id is filled in by the function given to Do and used right after, so Do has to run it
  // before returning. The other commands that add something rely on the same.
  studio_->document().Do([&](QuizDef& quiz) { added = QuizParts::AddQuestion(quiz, type, section, after); });
  studio_->ShowInList(added);
}

void QuizOutline::AddSection() {
  std::string added;
  studio_->document().Do([&](QuizDef& quiz) { added = QuizParts::AddSection(quiz, studio_->language()); });
  studio_->Select(QuizStudio::SectionWord(added));
}

void QuizOutline::AddPool() {
  std::string added;
  const std::string section = studio_->CurrentSection();
  studio_->document().Do([&](QuizDef& quiz) { added = QuizParts::AddPool(quiz, section); });
  studio_->Select(added);
}

void QuizOutline::PasteRows() { dialog_ = QuizRowsWindow::Open(*studio_); }

void QuizOutline::Duplicate() {
  std::string copy;
  studio_->document().Do([&](QuizDef& quiz) { copy = QuizParts::Duplicate(quiz, studio_->selected()); });
  studio_->Select(copy);
}

void QuizOutline::Paste(const std::string& after) {
  const Reading<QuizItem> copied = Record::Read<QuizItem>(*Clipboard);
  // Text that can't be read as a question leaves no type, so it is refused in the same way as an
  // unknown type or one that this kind of quiz doesn't offer.
  const IQuestionType* type = copied ? QuestionTypes::Get(copied->type) : nullptr;
  if (!type || !type->OfferedIn(studio_->quiz().kind))
    return QueltToasts::ShowKey("quiz.item.pasteRefused", ToastKind::Warning);
  std::string pasted;
  studio_->document().Do([&](QuizDef& quiz) { pasted = QuizParts::Paste(quiz, *copied, after); });
  studio_->Select(pasted);
}

void QuizOutline::Move(int step) {
  studio_->document().Do([&](QuizDef& quiz) { QuizParts::Move(quiz, studio_->selected(), step); });
  // The selection stays the same, so the listener in the constructor doesn't scroll; without this
  // the row could move out of view.
  ShowChosen();
}

// It can be taken back, so nobody is asked.
void QuizOutline::Remove() {
  if (const auto link = studio_->Link()) return QuizFlow::Remove(*studio_, *link);
  // Afterwards the question below it is chosen, else the one above.
  std::string next, last;
  bool passed = false;
  // Runs before the deletion, while the chosen row is still listed. With a, b, c and b chosen,
  // last is a and next is c; with c chosen, next stays empty and b is taken. If it was the only
  // item, both are empty and Select gets an empty id. During a search only visible rows count.
  for (const Shown& shown : rows_) {
    if (shown.look.row.item.empty()) continue;
    if (shown.look.row.item == studio_->selected())
      passed = true;
    else if (passed && next.empty())
      next = shown.look.row.item;
    else if (!passed)
      last = shown.look.row.item;
  }
  studio_->document().Do([&](QuizDef& quiz) { QuizParts::Delete(quiz, studio_->selected()); });
  studio_->Select(next.empty() ? last : next);
}

}  // namespace Quelt::Creator
