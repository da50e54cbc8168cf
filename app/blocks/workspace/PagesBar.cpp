#include "app/blocks/workspace/PagesBar.h"

#include "app/blocks/workspace/CommandsManager.h"
#include "app/blocks/workspace/EditorParts.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/kit/DeviceManager.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/making/panels/CreatorUI.h"
#include "base/Text.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI;
using Factory = QueltUIFactory;
using T = CobbleTheme;

PagesBar& PagesBar::Build(Node& editor) {
  Node& node = editor.AddHiddenChild("PagesBar");
  node.Add<Box>()
      .SetAnchors({1, 0}, {1, 1})
      .SetPivot({1, 0.5f})
      .SetOffsetMin({-T::PagesWidth, 0})
      .SetOffsetMax({0, -T::ToolbarHeight});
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
  EditorParts::IconButton(head, "HidePages", "close", "common.close", {&PagesBar::Toggle});
  bar.search_ = EditorParts::Search(node, "SearchInput", "flow.searchPages");
  bar.search_->changed.Listen(&bar, &PagesBar::HearText);
  QueltButton& make =
      CreatorUI::Button(node, "flow.newPage", ButtonVariant::Primary, "add", {&bar, &PagesBar::NewPage});
  make.node().name = "NewProject";
  Factory::FillWidth(make);
  CreatorUI::Overline(node, "flow.allPages");
  CreatorUI::List list = CreatorUI::Scroll(node, "PagesScroll");
  Factory::Size(list.view, -1, 165, 1, 1);
  list.content.node().Get<ColumnLayout>()->SetSpacing(6);
  bar.all_ = list.content.node();
  bar.runningTitle_ = CreatorUI::Overline(node, "flow.runningPages").node();
  bar.running_ = CreatorUI::Column(node, "RunningPages", 6).node();
  PageManager& pages = *PageManager::Instance;
  pages.OnPageCreated.Listen(&bar, &PagesBar::HearPage);
  pages.OnPageRenamed.Listen(&bar, &PagesBar::HearPage);
  pages.OnPageDeleted.Listen(&bar, &PagesBar::HearPage);
  pages.OnPageExecutionChanged.Listen(&bar, &PagesBar::HearPage);
  CommandsManager::Instance->restated.Listen(&bar, &PagesBar::Fill);
  return bar;
}

void PagesBar::OnEnable() {
  CommandsManager::Instance->MakeRoom(T::PagesWidth);
  Fill();
}

void PagesBar::OnDisable() {
  if (CommandsManager::Instance) CommandsManager::Instance->MakeRoom(0);
}

void PagesBar::Toggle() {
  if (Instance) Instance->node().SetActive(!Instance->node().active());
}

void PagesBar::Fill() {
  if (!node().shown() || !PageManager::Instance) return;
  CreatorUI::Clear(*all_);
  CreatorUI::Clear(*running_);
  bool runs = false;
  std::vector<Own<PageData>> pages = PageManager::Instance->Pages();
  for (const Own<PageData>& page : pages) {
    if (CreatorUI::Finds(page->Name, search_->text())) AddRow(*all_, *page);
    if (page->IsExecuting) AddRow(*running_, *page);
    runs = runs || page->IsExecuting;
  }
  runningTitle_->SetActive(runs);
}

void PagesBar::AddRow(Node& list, PageData& page) {
  bool open = PageManager::Instance->CurrentPage == &page;
  Image& row =
      Factory::Panel(list, "Page (" + page.Name + ")", open ? ColorRole::AccentSoft : ColorRole::SurfaceRaised, 7.5f);
  if (open) CreatorUI::Edge(row, T::Accent(), 1);
  Factory::Row(row, 10, {12, 12, 0, 0});
  Factory::Size(row, -1, EditorParts::PressHeight() + 3, 1);
  CreatorUI::Icon(row, "article", 18, open ? ColorRole::Accent : ColorRole::TextSecondary);
  Label& name = CreatorUI::Words(row, page.Name, TextRole::BodyStrong);
  name.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(name, -1, -1, 1);
  CreatorUI::Dot(row, page.IsExecuting ? T::P().success : T::P().textMuted.WithAlpha(0.6f), 11);
  CreatorUI::MoreMenu(row, [this, id = page.Id] { return Menu(id); }, "flow.page.tip", ControlSize::Small);
  row.node().Add<::Button>([&](::Button& made) { made.target = row; }).clicked.Listen(Action<>(this, [id = page.Id] {
    if (PageData* found = PageManager::Instance->GetPage(id)) PageManager::Instance->SwitchToPage(*found);
    if (DeviceManager::IsMobile()) Toggle();  // there is room for one of them
  }));
}

std::vector<QueltContextMenu::Item> PagesBar::Menu(const std::string& id) {
  using Item = QueltContextMenu::Item;
  PageManager& pages = *PageManager::Instance;
  Own<PageData> page(pages.GetPage(id));  // as long as the menu is open
  if (!page) return {};
  return {
      Item::Keyed("flow.rename", "edit", {&pages, [page] { Rename(*page); }}),
      Item::Keyed(page->AutoStart ? "flow.page.waits" : "flow.page.starts", page->AutoStart ? "pause" : "play_arrow",
                  {&pages, [&pages, page] { pages.SetAutoStart(*page, !page->AutoStart); }}),
      Item::Line(),
      Item::Keyed("flow.page.delete", "delete", {this, [this, page] { Delete(page).Forget(); }}, true)
          .Off(pages.Pages().size() < 2)};
}

Task<> PagesBar::Delete(Own<PageData> page) {
  std::string title = QueltLoc::Get("flow.page.delete.title", {page->Name}),
              text = QueltLoc::Get("flow.page.delete.text"), yes = QueltLoc::Get("flow.page.delete"),
              no = QueltLoc::Get("common.cancel");
  Answer answer =
      co_await QueltPopup::Ask({.title = title, .message = text, .confirm = yes, .cancel = no, .destructive = true});
  if (answer == Answer::Yes && !Ended() && PageManager::Instance) PageManager::Instance->DeletePage(*page);
}

void PagesBar::NewPage() {
  std::string name = QueltLoc::Get("flow.pageNumber", {static_cast<int>(PageManager::Instance->Pages().size()) + 1});
  PageManager::Instance->SwitchToPage(PageManager::Instance->CreatePage(name));
}

void PagesBar::Rename(PageData& page) {
  QueltPrompt::Ask(QueltLoc::Get("flow.rename"), "", {{.labelKey = "flow.pageName", .value = page.Name, .limit = 60}},
                   "common.done",
                   [](const QueltPrompt::Values& values) {
                     return Text::IsBlank(values[0]) ? QueltLoc::Get("flow.nameMissing") : std::string();
                   },
                   {[id = page.Id](const QueltPrompt::Values& values) {
                     PageData* found = PageManager::Instance ? PageManager::Instance->GetPage(id) : nullptr;
                     if (found) PageManager::Instance->RenamePage(*found, Text::Trim(values[0]));
                   }});
}
