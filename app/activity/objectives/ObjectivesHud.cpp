#include "app/activity/objectives/ObjectivesHud.h"

#include "app/activity/guides/GuideTargets.h"
#include "app/activity/objectives/ObjectivesHandCard.h"
#include "app/activity/objectives/ObjectivesNews.h"
#include "app/activity/objectives/ObjectivesWindows.h"
#include "app/blocks/pages/ProjectRepository.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/ClockText.h"
#include "app/interface/kit/KeyLine.h"
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/MeantInRoom.h"
#include "app/interface/notices/ReadingTime.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/people/players/MyFeet.h"
#include "engine/input/Keyboard.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using State = ObjectiveView::State;
using UI::ScreenPlaces;

namespace {

constexpr double RefreshEvery = 0.25;  // seconds

// One that has ended is nothing to turn to.
bool IsOther(const QueltObjectives& one, const QueltObjectives& list) {
  return &one != &list && one.Showing() && one.Progress().finished == 0;
}

size_t OthersThan(const QueltObjectives& list) {
  return static_cast<size_t>(std::ranges::count_if(QueltObjectives::Present(),
                                                   [&](const QueltObjectives* one) { return IsOther(*one, list); }));
}

// Where the way is a hint, metres would lead people there before it is due.
bool MayMeasure(const QueltObjectives& list, const TaskDef& task) {
  if (task.guide.when != TaskGuide::AsHint) return true;
  return static_cast<float>(QueltObjectives::Now() - list.Progress().Began(task.id)) >= task.guide.after * 1000;
}

// From there on, metres say no more: the task is done, or one stands before the thing.
float NearEnough(const TaskDef& task, std::string_view target) {
  constexpr float Before = 1.5f;
  return target.starts_with("zone:") ? 0 : std::min(task.done.radius, Before);  // an area says itself who is in it
}

// Of a checklist. In a long one, what is done makes room for what is still to do.
std::vector<const TaskDef*> RowsOf(const QueltObjectives& list) {
  std::vector<const TaskDef*> rows;
  size_t left = list.View().leaves.size();
  for (const TaskDef* task : list.View().leaves) {
    const bool makesRoom = rows.size() + left > ObjectivesHud::MostRows && list.Progress().IsClosed(task->id);
    --left;
    if (!makesRoom && rows.size() < ObjectivesHud::MostRows) rows.push_back(task);
  }
  return rows;
}

Label& TaskLine(Label& label) {
  label.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  Factory::FillWidth(label);
  return label;
}

// On tablets they are as large as headings, but not as heavy. On phones all words are.
Label& Sentences(Label& label) {
  constexpr float OnTablets = 18;
  if (UI::QueltPhoneSize::IsTablet()) {
    label.node().Get<UI::QueltThemedText>()->keepAuthoredSize = true;
    label.SetSize(OnTablets);
  }
  return label.SetTags(false).SetWrap(true);
}

// What a task says: each paragraph has some air above it, as long as there are few of them.
std::vector<std::string> ParagraphsOf(const std::string& words) {
  constexpr size_t Most = 4, MostLetters = 240;
  std::vector<std::string> all = Text::Split(words, "\n");
  std::erase_if(all, [](const std::string& one) { return Text::IsBlank(one); });
  if (all.size() > Most || Text::Length(words) > MostLetters) return {words};
  for (std::string& one : all) one = Text::Trim(one);
  return all;
}

bool IsOnTheWay(const QueltObjectives& list) { return list.block().IsOneAtATime() && list.View().Current(); }

Action<> OpenerOf(const TaskDef& task) {
  return Action<>([done = task.done] { TaskConditions::Get(done.kind).Open(done); });
}

std::string OpenKey() {
  const Key key = Keyboard::Printing("o");
  return key == Key::None ? "O" : Keyboard::Label(key);
}

}  // namespace

std::string ObjectivesHud::Duration(int64_t milliseconds) {
  return ClockText::Hours(static_cast<double>(milliseconds) / 1000);
}

std::string ObjectivesHud::KeepWords(std::string words) {
  constexpr std::string_view Unbreakable = "\u2011";
  const auto isPart = [&](size_t at) {
    return at < words.size() && !std::isspace(static_cast<unsigned char>(words[at])) && words[at] != '-';
  };
  for (size_t at = words.find('-'); at != words.npos; at = words.find('-', at + 1)) {
    if (at > 0 && isPart(at - 1) && isPart(at + 1)) words.replace(at, 1, Unbreakable);
  }
  return words;
}

bool ObjectivesHud::CanBeRead(const QueltObjectives& list) {
  const UI::ScreenCard* card = ScreenPlaces::Task();
  return card && !card->IsShort() && QueltObjectives::Pinned() == &list && !QueltMoveLock::Held();
}

bool ObjectivesHud::ShowsHint(const QueltObjectives& list, const TaskDef& task) {
  if (!DeviceManager::IsHeadset() && QueltObjectives::Pinned() == &list && list.block().IsOneAtATime())
    return list.View().Current() == &task;  // the card opens for it, once nothing covers it
  if (!CanBeRead(list)) return false;
  return list.block().IsOneAtATime() ? list.View().Current() == &task : std::ranges::count(RowsOf(list), &task) > 0;
}

std::string ObjectivesHud::OnWrist() {
  const QueltObjectives* list = QueltObjectives::Pinned();
  if (!list) return {};
  const TaskDef* task = list->View().Current();
  if (task) {
    const int count = list->View().TaskCount(),
              number = list->block().IsOneAtATime() ? list->View().ShownNumber() : list->View().DoneCount() + 1;
    return QueltLoc::Get("objectives.wrist", {std::min(number, count), count, task->Title()});
  }
  return DidAll(*list) ? QueltLoc::Get("objectives.wrist.done", {list->Title()})
                       : QueltLoc::Get("objectives.list.done", {list->View().DoneCount(), list->View().TaskCount()});
}

void ObjectivesHud::OnCreate() {
  UI::MeantInRoom::IsTaskNew->Add(this, &ObjectivesHud::IsUnread);
  for (Event<>* news : {&*QueltObjectives::Progressed, &*QueltObjectives::Changed, &QueltLoc::Changed()})
    news->Listen(this, &ObjectivesHud::HearChange);
  // Whether a task opens its quiz depends on the scripts, and those may come after the list.
  ProjectRepository::Instance().OnPageUpserted.Listen(
      Action<const std::string&>(this, [this](const std::string&) { HearChange(); }));
}

ObjectivesHud::Left ObjectivesHud::TimeLeft(const List& list, const TaskDef& task) {
  const TaskDef& timed = list.View().Timed(task);
  if (timed.time.limit <= 0) return {};
  const double left = static_cast<double>(list.View().EndOf(timed) - QueltObjectives::Now()) / 1000;
  if (left <= 0) return {QueltLoc::Get("objectives.time.over"), ColorRole::Danger};
  return {Duration(static_cast<int64_t>(std::ceil(left)) * 1000), left <= 10   ? ColorRole::Danger
                                                                  : left <= 30 ? ColorRole::Warning
                                                                               : ColorRole::TextSecondary};
}

void ObjectivesHud::OnFrame() {
  QueltObjectives::UpdateAll();
  ObjectivesNews::OnFrame();
  HearKeys();
  if (DeviceManager::IsHeadset()) ObjectivesHandCard::Ensure();
  QueltObjectives* list = DeviceManager::IsHeadset() ? nullptr : QueltObjectives::Pinned();
  if (!list) {
    if (card_) DestroyNow(card_->node());
    shown_ = nullptr;
    return;
  }
  if (Clock::RealTime() < next_ && !stale_) return;
  next_ = Clock::RealTime() + RefreshEvery;
  const TaskDef* current = list->View().Current();
  const bool fresh = current && ObjectivesNews::IsFresh(*list, *current);
  const size_t others = OthersThan(*list);
  const bool awaits = current && ObjectivesNews::Tells(*list, *current);  // the banner brings it here
  if (stale_ || !card_ || shown_ != list || fresh != fresh_ || others != others_ || awaits != awaits_) {
    stale_ = false;
    awaits_ = awaits;
    fresh_ = fresh;
    others_ = others;
    Redraw(*list);
    ObjectivesWindows::Follow();
  }
  Tick(*list);
  FoldOnceRead();
  if (DeviceManager::IsMobile()) Unfold(*list, current);
}

void ObjectivesHud::HearKeys() {
  if (!DeviceManager::IsDesktop() || !Keyboard::WentDown("o", Key::O) || Editing::EditTypingFocus::Active()) return;
  ObjectivesWindows::ToggleList(QueltObjectives::Pinned());
}

// ---- the card

void ObjectivesHud::Redraw(List& list) {
  if (!card_) {
    card_ = ScreenPlaces::Add(UI::ScreenPlace::Left, "Objectives").FillWidth();
    says_.clear();
  }
  shown_ = list;
  Node& card = card_->body();
  for (const char* part : {"Head", "Task", "Rows", "Bar", "Foot"}) {
    if (Node* old = card.Child(part)) DestroyNow(*old);
  }
  away_ = left_ = nullptr;
  awayWords_.clear();
  leftShown_ = {};
  clocks_.clear();
  target_.clear();

  const ObjectiveView& view = list.View();
  const TaskDef* current = view.Current();
  AddHead(card, list);
  AddOpenToLine(list);
  if (current && list.block().IsOneAtATime()) {
    if (!awaits_) AddTask(card, list, *current);
  } else if (list.Progress().finished > 0) {
    const std::string words = DidAll(list)
                                  ? QueltLoc::Get("objectives.hud.allDone")
                                  : QueltLoc::Get("objectives.list.done", {view.DoneCount(), view.TaskCount()});
    CreatorUI::Words(CreatorUI::Column(card, "Task", 4), words, TextRole::BodyStrong).SetWrap(true);
  } else if (!awaits_) {
    AddRows(card, list);
  }

  AddBar(card, view, current && list.block().IsOneAtATime());
  AddFoot(card, list);
  for (Node* form : card_->node().children()) {  // the banner of a new task becomes the card
    Box& box = *form->Get<Box>();
    if (box.offstage() && !awaits_) UI::QueltMotion::FadeIn(&card_->node().Need<Group>());
    box.SetOffstage(awaits_);
  }
  if (DeviceManager::IsDesktop()) OpenForNews(list, current);
}

// It stays open until one has read it twice, or as long as it has the button with which the task is done.
void ObjectivesHud::OpenForNews(const List& list, const TaskDef* current) {
  constexpr double Shortest = 12;  // seconds
  const Node& card = card_->body();
  const bool hasButton = card.Child("Task/Open") || card.Child("Rows/Open");
  std::string says = list.Id() + "/" + (current ? current->id : "");
  if (current && list.HintSeen(*current)) says += " hint";
  if (hasButton) says += " button";
  if (awaits_) says += " later";
  if (std::exchange(says_, says) == says) return;
  card_->isRead = false;
  foldsAt_ = hasButton ? 0 : Clock::RealTime() + std::max(Shortest, 2 * UI::ReadingTime(card));
}

void ObjectivesHud::FoldOnceRead() {
  if (foldsAt_ <= 0) return;
  if (!card_->IsSeen() || card_->IsShort() || awaits_) foldsAt_ += RefreshEvery;
  if (Clock::RealTime() < foldsAt_) return;
  foldsAt_ = 0;
  card_->isRead = true;
}

// Filled as far as it is done: of "3 / 5", two parts. A thin line marks the end of the third.
void ObjectivesHud::AddBar(Node& card, const ObjectiveView& view, bool onTheWay) {
  const auto share = [&](int tasks) {
    return static_cast<float>(tasks) / static_cast<float>(std::max(view.TaskCount(), 1));
  };
  const int shown = view.ShownNumber();
  auto& bar = UI::ProgressBar::Add(card, "Bar", share(onTheWay ? shown - 1 : shown));
  if (onTheWay) bar.MarkNext(share(shown));
}

void ObjectivesHud::Unfold(const List& list, const TaskDef* task) {
  constexpr double Shortest = 4;                                                    // seconds
  const bool hinted = task && list.block().IsOneAtATime() && list.HintSeen(*task);  // else a notice says it
  unfolds_ = ObjectivesNews::OpensCard(list) || unfolds_ || (hinted && !hinted_);
  hinted_ = hinted;
  const double now = Clock::RealTime();
  if (unfolds_ && !card_->IsFolded() && UI::ScreenNews::CanShow(UI::ScreenNews::Task)) {
    unfolds_ = false;
    card_->Open(true);
    readBy_ = now + std::max(Shortest, UI::ReadingTime(card_->body()));
  } else if (readBy_ > 0) {
    if (!card_->IsSeen()) readBy_ += RefreshEvery;
    unfolds_ |= card_->IsFolded() && card_->IsShort();  // it made way for somebody who speaks, and comes back
    if (now >= readBy_ || card_->IsShort()) {           // also by a press: then the next one opens it for good
      readBy_ = 0;
      card_->Open(false);
    }
  }
  // Opened by itself, it only says what is new: that hides fewer heads. Tablets have room for all of it.
  for (const char* part : {"Bar", "Foot"})
    card_->body().Child(part)->SetActive(readBy_ == 0 || UI::QueltPhoneSize::IsTablet());
}

// The number of the task, said as such, or of those that are done.
std::string ObjectivesHud::FigureOf(const List& list) {
  const ObjectiveView& view = list.View();
  if (IsOnTheWay(list)) return QueltLoc::Get("objectives.number", {view.ShownNumber(), view.TaskCount()});
  return std::to_string(view.DoneCount()) + " / " + std::to_string(view.TaskCount());
}

// A list can end before its last task, time runs out for some, and a script may pass others over.
bool ObjectivesHud::DidAll(const List& list) {
  const ObjectiveView& view = list.View();
  return view.AllDone() && std::ranges::all_of(view.leaves, [&](const TaskDef* leaf) {
           return view.IsOptional(*leaf) || view.StateOf(*leaf) == ObjectiveView::State::Done;
         });
}

// What is left of the card once it is short: the task, and where its time is limited how much there is left of it.
void ObjectivesHud::ShowShort(const List& list, const std::string& time) {
  const bool done = list.Progress().finished > 0;
  const TaskDef* current = list.View().Current();
  card_->SetShort(done           ? DidAll(list) ? "check_circle" : "flag"
                  : time.empty() ? "flag"
                                 : "timer",
                  time.empty() ? FigureOf(list) : time,
                  awaits_        ? std::string()
                  : current      ? current->Title()
                  : DidAll(list) ? QueltLoc::Get("objectives.hud.allDone")
                                 : list.Title());
}

void ObjectivesHud::AddHead(Node& card, const List& list) {
  const Color quiet = UI::QueltPaper::At(card, ColorRole::TextSecondary);
  const bool done = list.Progress().finished > 0;
  ShowShort(list);
  Box& head = CreatorUI::Row(card, "Head", 8);
  head.node().Need<LayoutSize>().SetMinHeight(24);
  CreatorUI::Icon(head, done && DidAll(list) ? "check_circle" : "flag", 18, ColorRole::Accent);
  constexpr size_t Capitals = 20;  // so many fit beside the figure, and on phones only three short words
  const bool small = UI::QueltPhoneSize::IsPhone() || Text::Length(list.Title()) > Capitals;
  Label& title = TaskLine(CreatorUI::Words(head, small ? list.Title() : Text::Upper(list.Title()),
                                           small ? TextRole::Caption : TextRole::Overline, ColorRole::TextSecondary));
  constexpr float Smallest = 0.8f, LineHeight = 1.4f;  // rather smaller than cut
  const float letters = title.format().size;
  title.SetAutoSize(Smallest * letters, letters);
  // What follows keeps its width. So narrow, the words would ask for a line that is only as high as small letters.
  title.node().Need<LayoutSize>().SetPreferredWidth(10).SetPreferredHeight(std::ceil(LineHeight * letters));
  // "13 / 13" alone would say that the last task is done, too.
  if (IsOnTheWay(list))
    CreatorUI::Words(head, FigureOf(list), TextRole::Caption).SetWrap(false).SetColor(quiet);
  else
    CreatorUI::Pill(head, FigureOf(list), quiet.WithAlpha(0.16f), quiet, TextRole::BodyStrong);
}

void ObjectivesHud::AddTask(Node& card, List& list, const TaskDef& task) {
  Box& column = CreatorUI::Column(card, "Task", 6, {0, 0, 0, 8});  // else the bar would underline its last words
  Factory::FillWidth(column);
  const TaskDef* parent = list.View().ParentOf(task);
  if (parent != &task) TaskLine(CreatorUI::Words(column, parent->Title(), TextRole::Caption, ColorRole::TextSecondary));
  Box& head = CreatorUI::Row(column, "TaskHead", 8, -1, Align::UpperLeft);
  Label& title = CreatorUI::Words(head, KeepWords(task.Title()), TextRole::Subheading);
  title.SetTags(false).SetWrap(true);
  title.node().name = "Title";
  Factory::Size(title, -1, -1, 1).SetPreferredWidth(10);  // it folds: what follows keeps its width
  if (fresh_) {  // beside the name of the list, it would leave that too little room
    CreatorUI::Pill(head, QueltLoc::Get("objectives.hud.new"), UI::QueltPaper::At(head, ColorRole::Accent),
                    UI::QueltPaper::At(head, ColorRole::TextOnAccent), TextRole::Overline)
        .node()
        .name = "New";
  }
  AddDetail(column, task);
  AddHint(column, list, task);
  AddOpen(column, task);

  Box& meta = CreatorUI::Row(column, "Meta", 10, 24);
  facts_ = meta.node();
  const auto fact = [&](const char* name, const char* icon, ColorRole colour) {
    Box& row = CreatorUI::Row(meta, name, 5, 24);
    CreatorUI::Icon(row, icon, 16, colour);
    CreatorUI::Words(row, "", TextRole::BodyStrong, colour).SetWrap(false);
    row.node().SetActive(false);
    return Ref<Node>(row.node());
  };
  awayRow_ = fact("Away", "near_me", ColorRole::TextSecondary);
  leftRow_ = fact("Left", "timer", ColorRole::TextSecondary);
  away_ = awayRow_->Below<Label>();
  left_ = leftRow_->Below<Label>();
  leftIcon_ = leftRow_->Child("Icon")->Get<Image>();
  if (!list.View().IsOptional(task)) return;
  CreatorUI::Spring(meta);
  CreatorUI::Button(meta, "objectives.hud.skip", ButtonVariant::Ghost, "skip_next",
                    {&list, [&list, id = task.id] { list.Skip(id); }}, ControlSize::Small, "objectives.hud.skip.tip")
      .node()
      .name = "Skip";
}

void ObjectivesHud::AddDetail(Node& card, const TaskDef& task) {
  const std::string words = task.detail.Get();
  if (words.empty()) return;
  Box& column = CreatorUI::Column(card, "Detail", 14);  // half a line: each paragraph is a thought of its own
  Factory::FillWidth(column);
  for (const std::string& one : ParagraphsOf(words)) {
    Sentences(CreatorUI::Words(column, one, TextRole::BodySmall, ColorRole::TextSecondary))
        .SetMaxLines(9)
        .SetOverflow(Overflow::Ellipsis);
  }
}

void ObjectivesHud::AddOpen(Node& card, const TaskDef& task) {
  const std::string key = TaskConditions::Get(task.done.kind).OpenKey(task.done),
                    waits = TaskConditions::Get(task.done.kind).WaitsKey(task.done);
  if (key.empty() && !waits.empty()) CreatorUI::Hint(card, waits);
  if (key.empty()) return;
  CreatorUI::Button(card, key, ButtonVariant::Primary, TaskConditions::Get(task.done.kind).Icon(), OpenerOf(task),
                    ControlSize::Small)
      .node()
      .name = "Open";
}

// Its line has the tool, too: the card may stay one for long, as it gives way to what is said.
void ObjectivesHud::AddOpenToLine(const List& list) {
  Node& line = *card_->Line();
  if (Node* old = line.Child("Open")) DestroyNow(*old);
  const TaskDef* task = list.block().IsOneAtATime() && !awaits_ ? list.View().Current() : nullptr;
  const std::string key = task ? TaskConditions::Get(task->done.kind).OpenKey(task->done) : "";
  if (!key.empty())
    CreatorUI::IconButton(line, "Open", TaskConditions::Get(task->done.kind).Icon(), key, OpenerOf(*task),
                          ControlSize::Small, ButtonVariant::Primary);
  ShowShort(list);  // its words have less room now
}

// It stays until the task is done: a notice is gone before it is read.
void ObjectivesHud::AddHint(Node& card, const List& list, const TaskDef& task) {
  const std::string words = list.HintSeen(task) ? task.hint.text.Get() : "";
  if (words.empty()) return;
  Box& row = CreatorUI::Row(card, "Hint", 6, -1, Align::UpperLeft);
  CreatorUI::Icon(row, "lightbulb", 18, ColorRole::Warning);
  Factory::FillWidth(Sentences(CreatorUI::Words(row, words, TextRole::BodySmall)));
}

void ObjectivesHud::AddRows(Node& card, const List& list) {
  struct Look {
    const char* icon;
    ColorRole colour, words;
  };
  const auto lookOf = [](State state) -> Look {
    switch (state) {
      case State::Done: return {"check_circle", ColorRole::Success, ColorRole::TextMuted};
      case State::Missed: return {"close", ColorRole::Danger, ColorRole::TextMuted};
      case State::Skipped: return {"skip_next", ColorRole::TextSecondary, ColorRole::TextMuted};
      default: return {"trip_origin", ColorRole::TextSecondary, ColorRole::TextPrimary};
    }
  };
  Box& rows = CreatorUI::Column(card, "Rows", 4);
  Factory::FillWidth(rows);
  const std::vector<const TaskDef*> shown = RowsOf(list);
  for (const TaskDef* one : shown) {
    const TaskDef& task = *one;
    const State state = list.View().StateOf(task);
    const Look look = lookOf(state);
    Box& row = CreatorUI::Row(rows, "Task_" + task.id, 8);
    row.node().Need<LayoutSize>().SetMinHeight(26);
    CreatorUI::Icon(row, look.icon, 16, look.colour);
    TaskLine(CreatorUI::Words(row, task.Title(), TextRole::BodySmall, look.words)).SetWrap(true).SetMaxLines(2);
    if (state != State::Open) continue;
    if (list.View().Timed(task).time.limit > 0) {
      Label& clock = CreatorUI::Words(row, "", TextRole::Caption, ColorRole::TextMuted);
      clock.SetWrap(false);
      clocks_.emplace_back(task.id, clock);
    }
    AddHint(rows, list, task);
    AddOpen(rows, task);
  }
  if (const size_t more = list.View().leaves.size() - shown.size(); more > 0)
    CreatorUI::Label(rows, "objectives.hud.more", TextRole::Caption, ColorRole::TextMuted, {static_cast<int>(more)});
}

void ObjectivesHud::AddFoot(Node& card, const List& list) {
  // On touch screens, one sees the ground of its button: that is as high as the row, and keeps off the bar.
  const bool onGround = DeviceManager::IsMobile();
  Box& foot = CreatorUI::Row(card, "Foot", 8, onGround ? -1 : 26);
  const Ref<QueltObjectives> shown(const_cast<List&>(list));
  QueltButton& all = CreatorUI::Button(foot, "", ButtonVariant::Ghost, "menu",
                                       {this,
                                        [shown] {
                                          if (shown) ObjectivesWindows::ShowList(*shown);
                                        }},
                                       ControlSize::Small, "objectives.hud.list.tip");
  all.node().name = "SeeList";
  constexpr float Inside = 8, Air = 4;  // what one sees of it, its icon or that ground, begins below the words
  all.node().Need<RowLayout>().SetPadding({Inside, Inside, 0, 0});
  foot.node().Need<RowLayout>().SetPadding({onGround ? 0 : -Inside, 0, onGround ? Air : 0, 0});
  const bool saysKey = DeviceManager::IsDesktop() && others_ == 0;  // there is no room for it beside the other lists
  all.label->SetText(QueltLoc::Get("objectives.hud.list"));
  if (saysKey) UI::KeyLine::Key(all, OpenKey());
  if (others_ == 0) return;
  CreatorUI::Spring(foot);
  const int count = static_cast<int>(others_);
  QueltButton& others =
      CreatorUI::Button(foot, "", ButtonVariant::Secondary, "add", {}, ControlSize::Small, "objectives.hud.others.tip");
  others.node().name = "OtherLists";
  others.label->SetText(QueltLoc::Plural("objectives.hud.others", count, {count}));
  others.clicked.Listen(Action<>(this, [this, shown, button = &others] {
    if (shown) OpenOthers(*shown, button->node());
  }));
}

void ObjectivesHud::OpenOthers(const List& list, const Node& button) {
  std::vector<QueltContextMenu::Item> items;
  for (const QueltObjectives* one : QueltObjectives::Present()) {
    if (!IsOther(*one, list)) continue;
    items.push_back(QueltContextMenu::Item::Literal(one->Title(), "flag",
                                                    Action<>([id = one->Id()] { QueltObjectives::Pin(id); })));
  }
  const Vector3 corner = UI::QueltScreen::ScreenCorners(*button.Get<Box>())[0];
  QueltContextMenu::Open({corner.x, corner.y}, items);
}

// ---- while one walks

void ObjectivesHud::MeasureWay(const List& list, const TaskDef* current) {
  std::string words;
  if (current && MayMeasure(list, *current)) {
    if (target_.empty()) {
      target_ = current->LeadsTo();
      if (target_.empty()) target_ = "-";
    }
    const std::optional<Vector3> feet = MyFeet();
    const auto place = feet ? GuideTargets::Resolve(target_, shape_.Get()) : std::nullopt;
    shape_ = place ? place->shape : nullptr;
    const float away = place && !place->reached ? GuideTargets::Away(*feet, place->position) : 0;
    if (away > NearEnough(*current, target_))
      words = QueltLoc::Get("objectives.metres", {std::max(Numbers::RoundToInt(away), 1)});
  }
  if (std::exchange(awayWords_, words) == words) return;
  away_->SetText(words);
  awayRow_->SetActive(!words.empty());
}

void ObjectivesHud::Tick(const List& list) {
  const TaskDef* current = list.View().Current();
  if (away_) MeasureWay(list, current);
  if (left_ && current && list.View().Timed(*current).time.limit > 0) {
    const Left left = TimeLeft(list, *current);
    if (left != leftShown_) {
      left_->SetText(left.words);
      CreatorUI::Tone(*left_, left.colour);
      leftIcon_->SetColor(UI::QueltPaper::At(leftIcon_->node(), left.colour));
      leftRow_->SetActive(true);
      ShowShort(list, left.words);
      leftShown_ = left;
    }
  }
  if (facts_ && current) {
    const bool measures = awayRow_->active() && readBy_ == 0;
    facts_->SetActive(list.View().IsOptional(*current) || measures || leftRow_->active());
  }
  for (const auto& [id, label] : clocks_) {
    const TaskDef* task = label ? list.View().Find(id) : nullptr;
    if (!task) continue;
    const Left left = TimeLeft(list, *task);
    label->SetText(left.words);
    CreatorUI::Tone(*label, left.colour);
  }
}

}  // namespace Quelt::Creator
