/*
 * Lists the pages of the project beside the workspace, sorted, searchable and folded by group,
 * with those that run in the background repeated below. Fill is the centre: it filters and sorts
 * the pages, List turns them into plain row data, and Place builds controls just for the rows near
 * the visible part. Searching, folding and switching pages all end in Fill, which drops the built
 * rows, as an index may then stand for another page. Actions on a page mostly hold its id or a
 * share in it, because the page may be deleted before they are carried out.
 */
#include "app/blocks/workspace/PagesBar.h"

#include <cmath>

#include "app/blocks/pages/PageLockManager.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/blocks/workspace/EditorParts.h"
#include "app/blocks/workspace/EditorToolbar.h"
#include "app/blocks/workspace/ScenePane.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/blocks/world/PutBack.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/Text.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI;
using Factory = QueltUIFactory;
using T = CobbleTheme;

namespace {

constexpr float Gap = 6;
constexpr size_t SpareRows = 3;  // rows that are built beyond those in sight
// The distance from row to row is this plus Gap: 53 on a desktop and 64 on mobile devices.
float RowHeight() { return EditorParts::PressHeight() + 3; }

// In the order of a dictionary, where "é" stands by "e".
std::string OrderOf(const std::string& name) { return Text::Folded(name) + "\n" + Text::Lower(name); }

bool Alphabetically(const Own<PageData>& a, const Own<PageData>& b) {
  const std::string left = OrderOf(a->Name), right = OrderOf(b->Name);
  // Pages may share a name, and the id then decides, so that they don't swap places from one Fill
  // to the next.
  return left != right ? left < right : a->Id < b->Id;
}

// Groups whose names differ in their case alone are one. Pages without a group come last.
std::string KeyOf(const std::string& group) { return group.empty() ? "\xFF" : OrderOf(group); }

void Away(Node& row) {  // it may have been clicked just now
  row.SetActive(false);
  Destroy(row);
}

Box& Spacer(Node& list) {
  Box& box = Factory::Rect(list, "Spacer");
  Factory::Size(box, -1, 0);
  return box;
}

// A ring around it says that a page runs.
void StateDot(Node& row, bool runs) {
  const Color color = runs ? T::P().success : T::P().textSecondary.WithAlpha(0.45f);
  // A running page gets a faint disc of 17.5 with a full dot of 10.15 on it, an idle one a single
  // dot of 11.25.
  Image& dot = CreatorUI::Dot(row, runs ? color.WithAlpha(0.22f) : color, runs ? 17.5f : 11.25f);
  dot.node().name = runs ? "Playing" : "Stopped";
  if (runs) CreatorUI::Dot(dot, color, 10.15f).box().SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({0, 0});
  QueltTooltipTarget::Explain(&dot, runs ? "flow.running.tip" : "flow.idle.tip");
}

}  // namespace

PagesBar& PagesBar::Build(Node& editor) {
  // The panel starts hidden, so the fields below can be set before it is first shown and filled.
  Node& node = editor.AddHiddenChild("PagesBar");
  node.Add<Box>()
      .SetAnchors({1, 0}, {1, 1})
      .SetPivot({1, 0.5f})
      .SetOffsetMin({-T::PagesWidth, 0})
      .SetOffsetMax({0, -EditorToolbar::Height()});
  node.Add<Canvas>();
  node.Add<PointerTester>();
  node.Add<Image>();
  node.Add<QueltThemedImage>([](QueltThemedImage& image) { image.role = ColorRole::Surface; });
  CreatorUI::PlainEdge(node);
  Factory::Column(node, 12, {15, 15, 15, 15});
  PagesBar& bar = node.Add<PagesBar>();
  Instance = &bar;

  Box& head = CreatorUI::Row(node, "Head", 8, EditorParts::PressHeight());
  Label& title = CreatorUI::Label(head, "flow.pages", TextRole::Subheading);
  Factory::Size(title, -1, -1, 1);
  QueltButton& hide = CreatorUI::IconButton(head, "HidePages", "close", "common.close", {&PagesBar::Toggle});
  if (DeviceManager::IsMobile()) Factory::Size(hide, EditorParts::PressHeight(), EditorParts::PressHeight());
  bar.search_ = EditorParts::Search(node, "SearchInput", "flow.searchPages");
  bar.search_->changed.Listen(&bar, &PagesBar::HearText);
  QueltButton& make =
      CreatorUI::Button(node, "flow.newPage", ButtonVariant::Secondary, "add", {&bar, &PagesBar::NewPage});
  make.node().name = "NewProject";
  Factory::FillWidth(make);
  CreatorUI::Overline(node, "flow.allPages");
  CreatorUI::List list = CreatorUI::Scroll(node, "PagesScroll");
  Factory::Size(list.view, -1, 165, 1, 1);
  // The list has no spacing or padding of its own. Each row brings its gap along, so that Place
  // can get offsets by multiplying.
  list.content.node().Get<ColumnLayout>()->SetSpacing(0).SetPadding({});
  bar.scroll_ = list.view;
  bar.all_ = list.content.node();
  bar.above_ = Spacer(*bar.all_);
  bar.below_ = Spacer(*bar.all_);
  list.view.changed.Listen(&bar, &PagesBar::HearScroll);
  bar.runningTitle_ = CreatorUI::Overline(node, "flow.runningPages").node();
  bar.running_ = CreatorUI::Column(node, "RunningPages", 0).node();
  PageManager& pages = *PageManager::Instance;
  pages.OnPageCreated.Listen(&bar, &PagesBar::HearPage);
  pages.OnPageRenamed.Listen(&bar, &PagesBar::HearPage);
  pages.OnPageDeleted.Listen(&bar, &PagesBar::HearPage);
  pages.OnPageExecutionChanged.Listen(&bar, &PagesBar::HearPage);
  // The open page is marked in the list and left out of the running ones, so a switch changes
  // both.
  pages.OnPageSwitched.Listen(&bar, &PagesBar::Fill);
  return bar;
}

// While hidden the panel ignores changes, so it catches up here. The size comes first, since Place
// goes by the height of the view.
void PagesBar::OnEnable() {
  Arrange();
  Fill();
}

// Gives the whole width back to the workspace. Both are checked, as either may be gone by now.
void PagesBar::OnDisable() {
  if (ScenePane::Instance) ScenePane::Instance->node().SetActive(false);
  if (CommandsManager::Instance) CommandsManager::Instance->MakeRoom(0);
}

// Below the picture of the room, where there is one.
void PagesBar::Arrange() {
  constexpr float Overlap = 1;  // or something shines through between the two
  const Vector2 room = ScenePane::SizeIn(node().parent()->Need<Box>());
  // A width of 0 means that there is no picture. With one of 400 by 225 the panel is 400 wide,
  // begins 225 below the toolbar, and the workspace makes room for 399.
  const float width = room.x > 0 ? room.x : T::PagesWidth;
  node().Need<Box>().SetOffsetMin({-width, 0}).SetOffsetMax({0, -EditorToolbar::Height() - room.y});
  ScenePane::Instance->node().Need<Box>().SetSize(room);
  ScenePane::Instance->node().SetActive(room.x > 0);
  CommandsManager::Instance->MakeRoom(width - Overlap);
}

void PagesBar::Toggle() {
  if (Instance) Instance->node().SetActive(!Instance->node().active());
}

void PagesBar::HearText(const std::string&) {
  // The scroll goes back first, because Place chooses the rows to build by the offset of the list.
  scroll_->SetPosition({0, 1});
  Fill();
}

// ---- which rows there are

void PagesBar::Fill() {
  if (!node().shown() || !PageManager::Instance) return;
  // This is a copy of the list, so filtering and sorting leave the manager's own order alone. The
  // pages themselves are shared.
  Pages found = PageManager::Instance->Pages();
  std::erase_if(found, [&](const Own<PageData>& page) { return !CreatorUI::Finds(page->Name, search_->text()); });
  std::ranges::sort(found, &Alphabetically);
  List(found);
  // built_ is emptied before the rows go, and Place then finds none and builds them all from the
  // new data.
  for (const auto& [index, row] : std::exchange(built_, {})) Away(*row);
  Place();
  CreatorUI::Clear(*running_);
  bool runs = false;
  for (const Own<PageData>& page : found) {
    // The open one says so at the top, beside the button that stops it.
    if (!page->IsExecuting || PageManager::Instance->CurrentPage == page.Get()) continue;
    AddPage(*running_, *page, false);
    runs = true;
  }
  runningTitle_->SetActive(runs);
}

void PagesBar::List(const Pages& found) {
  std::map<std::string, std::pair<std::string, Pages>> groups;
  for (const Own<PageData>& page : found) {
    auto& [name, pages] = groups[KeyOf(page->GroupName)];
    // The heading takes the spelling of the group's first page in the sorted order: pages in
    // "Doors" and "doors" meet under one key and show one of the two. For pages without a group it
    // stays empty.
    if (name.empty()) name = page->GroupName;
    pages.push_back(page);
  }
  // This looks only at the pages found. If none of them has a group, there are no headings and the
  // pages aren't indented.
  grouped_ = std::ranges::any_of(found, [](const Own<PageData>& page) { return !page->GroupName.empty(); });
  rows_.clear();
  for (const auto& [key, group] : groups) {
    const auto& [name, pages] = group;
    if (grouped_) {
      // A group is folded when it is first met and keeps the user's choice afterwards. Without
      // seen_, each Fill would fold it again.
      if (seen_.insert(key).second) folded_.insert(key);
      bool runs = std::ranges::any_of(pages, [](const Own<PageData>& page) { return page->IsExecuting; });
      rows_.push_back({.group = name, .count = pages.size(), .runs = runs});
      // A folded group leaves only its heading, whose count and running state still cover all its
      // found pages.
      if (folded_.contains(key)) continue;
    }
    for (const Own<PageData>& page : pages) rows_.push_back({.page = page});
  }
}

// Builds the rows in sight and a few around them, and lets two spacers stand for the rest. On a
// desktop, with 100 rows, a view 530 high and scrolled by 1060, the first visible row is 20, so
// rows 17 to 33 are built. The spacers get 17 * 53 = 901 above and 66 * 53 = 3498 below, so the
// scroll length stays that of all rows.
void PagesBar::Place() {
  const float pitch = RowHeight() + Gap, height = scroll_->viewport()->size().y;
  const float top = std::max(all_->Get<Box>()->anchoredPosition().y, 0.0f);
  // After a search the list may be shorter than the old offset, hence the limit to the number of
  // rows.
  size_t first = std::min(static_cast<size_t>(top / pitch), rows_.size());
  // The numbers are unsigned, so no more than first itself may be taken away: 20 becomes 17, but 1
  // becomes 0.
  first -= std::min(first, SpareRows);
  // Before the panel has its size, as many as fit into a large one.
  const float seen = height > 0 ? height : 20 * pitch;
  // The spare rows count twice because first has already moved up by them. The one more covers a
  // row that is cut at both ends of the view.
  const size_t end = std::min(first + static_cast<size_t>(std::ceil(seen / pitch)) + 2 * SpareRows + 1, rows_.size());
  std::erase_if(built_, [&](const auto& row) {
    bool away = row.first < first || row.first >= end;
    if (away) Away(*row.second);
    return away;
  });
  for (size_t i = first; i < end; ++i) {
    // Rows still within the range are kept, so a small scroll builds just the few that come in.
    if (built_.contains(i)) continue;
    Node& row = rows_[i].page ? AddPage(*all_, *rows_[i].page, grouped_) : AddGroup(*all_, rows_[i]);
    built_[i] = row;
  }
  above_->node().SetIndex(0);
  size_t place = 1;
  // Rows that come in at the top are made after those already there, so all get their place again:
  // the upper spacer, the rows by index, the lower spacer. This needs built_ to run in order of
  // index.
  for (const auto& [index, row] : built_) row->SetIndex(place++);
  below_->node().SetIndex(place);
  Factory::Size(*above_, -1, static_cast<float>(first) * pitch);
  Factory::Size(*below_, -1, static_cast<float>(rows_.size() - end) * pitch);
}

// ---- rows

Node& PagesBar::AddPage(Node& list, PageData& page, bool indented) {
  bool open = PageManager::Instance->CurrentPage == &page;
  Box& place = Factory::Rect(list, "Page (" + page.Name + ")");
  // The outer box is as high as a full step of the list and the visible row leaves the gap free
  // inside it. Another height here would put the sums in Place and ShowOpen out of step.
  Factory::Size(place, -1, RowHeight() + Gap, 1);
  Image& row = Factory::Panel(place, "Row", ColorRole::SurfaceRaised, 7.5f);
  Quelt::Creator::ShowChosen(row.node(), open);
  row.box().Fill(indented ? 16.0f : 0.0f, Gap, 0, 0);
  Factory::Row(row, 10, {12, 12, 0, 0});
  CreatorUI::Icon(row, "article", 20, open ? ColorRole::Accent : ColorRole::TextSecondary);
  Label& name = CreatorUI::Words(row, page.Name, TextRole::BodyStrong);
  name.SetSize(T::FontSmall()).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(name, -1, -1, 1);
  StateDot(row, page.IsExecuting);
  CreatorUI::MoreMenu(row, [this, id = page.Id] { return Menu(id); }, "flow.page.tip", ControlSize::Small);
  // The click keeps the id and looks the page up again, so a row whose page has been deleted
  // meanwhile switches to nothing.
  row.node().Add<::Button>([&](::Button& made) { made.target = row; }).clicked.Listen(Action<>(this, [id = page.Id] {
    if (PageData* found = PageManager::Instance->GetPage(id)) PageManager::Instance->SwitchToPage(*found);
    if (DeviceManager::IsMobile()) Toggle();  // there is room for one of them
  }));
  return place.node();
}

Node& PagesBar::AddGroup(Node& list, const Row& group) {
  Box& place = Factory::Rect(list, "Group (" + group.group + ")");
  Factory::Size(place, -1, RowHeight() + Gap, 1);
  Image& row = Factory::Panel(place, "Row", ColorRole::SurfaceSunken, 7.5f);
  row.box().Fill(0, Gap, 0, 0);
  Factory::Row(row, 10, {12, 12, 0, 0});
  bool folded = folded_.contains(KeyOf(group.group));
  CreatorUI::Icon(row, folded ? "chevron_right" : "expand_more", 20);
  std::string title = group.group.empty() ? QueltLoc::Get("flow.ungrouped") : group.group;
  Label& name = CreatorUI::Words(row, "(" + std::to_string(group.count) + ")    " + title, TextRole::BodyStrong);
  name.SetSize(T::FontSmall()).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(name, -1, -1, 1);
  // If at least one page of the group runs, the button stops those that do, otherwise it starts
  // them all. The name is copied into the actions, since the row data is cleared by the next Fill.
  CreatorUI::IconButton(row, group.runs ? "Stop" : "Execute", group.runs ? "stop" : "play_arrow",
                        group.runs ? "flow.group.stop.tip" : "flow.group.run.tip",
                        {this, [this, name = group.group, run = !group.runs] { RunGroup(name, run); }},
                        ControlSize::Small, ButtonVariant::Secondary);
  row.node()
      .Add<::Button>([&](::Button& made) { made.target = row; })
      .clicked.Listen(Action<>(this, [this, name = group.group] { Fold(name); }));
  return place.node();
}

void PagesBar::Fold(const std::string& group) {
  const std::string key = KeyOf(group);
  // Erase returns 0 if the key wasn't there, and only then is it added, so each call flips the
  // state.
  if (!folded_.erase(key)) folded_.insert(key);
  Fill();
}

void PagesBar::RunGroup(const std::string& group, bool run) {
  Pages pages = PageManager::Instance->Pages();
  std::erase_if(pages, [&](const Own<PageData>& page) {
    // The same test as in the list, so that pages hidden by the search are neither started nor
    // stopped.
    return KeyOf(page->GroupName) != KeyOf(group) || !CreatorUI::Finds(page->Name, search_->text());
  });
  std::ranges::sort(pages, &Alphabetically);
  Run(RunAll(std::move(pages), run));
}

// Changes one page per frame, which spreads the work of a large group. The pages come by value, so
// the list stays alive across the waits, and the state is checked only when a page's turn comes.
Routine PagesBar::RunAll(Pages pages, bool run) {
  for (const Own<PageData>& page : pages) {
    // Pages already in the wanted state are passed over without waiting a frame.
    if (page->IsExecuting == run) continue;
    if (run)
      PutBack::Run(*page);
    else
      PutBack::Stop(*page);
    co_await NextFrame();
  }
}

std::vector<QueltContextMenu::Item> PagesBar::Menu(const std::string& id) {
  using Item = QueltContextMenu::Item;
  PageManager& pages = *PageManager::Instance;
  // The actions below copy this share, so the page they refer to stays valid even if it is deleted
  // while the menu is open. Deleting is switched off for the last page.
  Own<PageData> page(pages.GetPage(id));  // as long as the menu is open
  if (!page) return {};
  return {page->IsExecuting ? Item::Keyed("flow.page.stop", "stop", {&pages, [page] { PutBack::Stop(*page); }})
                            : Item::Keyed("flow.page.run", "play_arrow", {&pages, [page] { PutBack::Run(*page); }}),
          Item::Keyed(page->AutoStart ? "flow.page.waits" : "flow.page.starts", page->AutoStart ? "pause" : "flag",
                      {&pages, [&pages, page] { pages.SetAutoStart(*page, !page->AutoStart); }}),
          Item::Keyed("flow.rename", "edit", {&pages, [page] { Rename(*page); }}), Item::Line(),
          Item::Keyed("flow.page.delete", "delete", {this, [this, page] { Delete(page).Forget(); }}, true)
              .Off(pages.Pages().size() < 2)};
}

Task<> PagesBar::Delete(Own<PageData> page) {
  std::string title = QueltLoc::Get("flow.page.delete.title", {page->Name}),
              text = QueltLoc::Get("flow.page.delete.text"), yes = QueltLoc::Get("flow.page.delete"),
              no = QueltLoc::Get("common.cancel");
  Answer answer =
      co_await QueltPopup::Ask({.title = title, .message = text, .confirm = yes, .cancel = no, .destructive = true});
  PageManager* pages = PageManager::Instance.Get();
  // Much can happen while the question is open: the panel or the manager may end, or other pages
  // may go. So the menu's rule that one page must remain is tested again after the answer.
  if (answer != Answer::Yes || Ended() || !pages || pages->Pages().size() < 2) co_return;
  if (PageLockManager::Refuses(page->Id)) co_return;
  if (page->IsExecuting) PutBack::Stop(*page);  // nobody could do that once it is gone
  pages->DeletePage(*page);
}

void PagesBar::NewPage() {
  PageManager& pages = *PageManager::Instance;
  std::string name;
  // With 4 pages the first try is number 5, then 6 if that name is taken. The text has to contain
  // the number, as the loop ends only at a name not yet in use.
  for (int number = static_cast<int>(pages.Pages().size()) + 1; name.empty() || pages.GetPageByName(name); ++number)
    name = QueltLoc::Get("flow.pageNumber", {number});
  if (!search_->text().empty()) search_->SetText("");  // it would hide the page, as a folded group would
  pages.SwitchToPage(pages.CreatePage(name));
  // This comes after the switch, because the Fill it causes may be the first to meet pages without
  // a group and would fold them.
  if (grouped_ && folded_.erase(KeyOf(""))) Fill();
  ShowOpen();
  if (DeviceManager::IsMobile()) Toggle();  // there is room for one of them
}

void PagesBar::ShowOpen() {
  const auto row = std::ranges::find_if(
      rows_, [](const Row& one) { return one.page && one.page == PageManager::Instance->CurrentPage; });
  // The open page has no row if the search leaves it out or its group is folded.
  if (row == rows_.end()) return;
  Layout::Update();  // the list is longer now
  Box& list = *all_->Get<Box>();
  const float pitch = RowHeight() + Gap, top = static_cast<float>(row - rows_.begin()) * pitch;
  // Scrolls no further than needed. For row 20 at a step of 53 in a view 530 high, top is 1060 and
  // end 583: an offset of 0 becomes 583, with the row at the lower edge, 2000 becomes 1060, and
  // anything between stays.
  const float at = list.anchoredPosition().y, end = top + pitch - scroll_->viewport()->size().y;
  list.SetAnchoredPosition({0, std::min(std::max(at, end), top)});
  // The rows around the new offset may not be built yet.
  Place();
}

void PagesBar::Rename(PageData& page) {
  QueltPrompt::Ask(QueltLoc::Get("flow.rename"), "", {{.labelKey = "flow.pageName", .value = page.Name, .limit = 60}},
                   "common.done",
                   [](const QueltPrompt::Values& values) {
                     // An empty string lets the answer pass, anything else is shown as the reason
                     // why it doesn't.
                     return Text::IsBlank(values[0]) ? QueltLoc::Get("flow.nameMissing") : std::string();
                   },
                   {[id = page.Id](const QueltPrompt::Values& values) {
                     // The page is looked up again, as it may have been deleted while the question
                     // was open.
                     PageData* found = PageManager::Instance ? PageManager::Instance->GetPage(id) : nullptr;
                     if (found) PageManager::Instance->RenamePage(*found, Text::Trim(values[0]));
                   }});
}
