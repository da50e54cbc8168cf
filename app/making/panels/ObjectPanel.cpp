#include "app/making/panels/ObjectPanel.h"

#include <ranges>

#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/PageRefill.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "app/making/panels/CreatorPanel.h"
#include "app/making/panels/KeepsName.h"
#include "app/making/panels/ObjectKind.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/making/panels/WorkCanvas.h"
#include "app/room/QueltSharedHud.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/nodes/ElementText.h"
#include "base/Text.h"
#include "engine/interface/canvas/WrapLayout.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr std::string_view Roles = "roles", Replace = "replace";
constexpr float TabGap = 2, BelowTabs = 2, BodySide = 14, Foot = 14;
constexpr float NameSide = 8;  // between its edge and its words, which begin where the title does
constexpr double SoonSeconds = 1.5;
constexpr Padding TabPadding{7, 7, 0, 0};   // so that the tabs of every object stand in one line, in French, too
constexpr Padding TabsInset{-7, -7, 0, 0};  // their words begin where everything below them does

// A name looks the same on every page, and becomes a field once somebody changes it. Fingers find none that is hidden.
void LookLikeTitle(UI::QueltField& name) {
  name.ShowEdgeOnlyInUse();
  name.input->node().Child("Row")->Get<RowLayout>()->SetPadding({NameSide, NameSide, 0, 0});
  auto& words = *name.input->label()->node().Get<UI::QueltThemedText>();
  words.role = TextRole::Subheading;
  words.Apply();
  if (DeviceManager::IsMobile()) return;
  auto& ground = *name.input->node().Get<UI::QueltThemedImage>();
  ground.opacity = 0;
  ground.Apply();
}

// On the heading of a page that has a field for the name: that is as wide as its words, also while one types, so that
// the pencil stands right behind them, and stays there when it is pressed.
class AsWideAsName final : public Component {
 public:
  void OnLateFrame() override {
    constexpr float Least = 40, Cursor = 4;
    auto& name = *node().Below<TextField>();
    const Label& words = *(name.text().empty() ? name.placeholder() : name.label())->node().Get<Label>();
    Factory::Size(CreatorUI::FieldBoxOf(name), -1, -1, 0)
        .SetMinWidth(0)
        .SetPreferredWidth(std::max(Least, words.Preferred().x + 2 * NameSide + Cursor));
    // What follows stands as far from the words as from those of a name without a field.
    const bool isLast = !node().Child("Pill")->active();
    node().Get<RowLayout>()->SetPadding({0, isLast ? -NameSide - Cursor : 0, 0, 0});
    Factory::Size(node(), -1, -1, 0);
  }
};

}  // namespace

// Two rows of them lie close together: fingers need higher ones.
float ObjectPanel::TabHeight() const {
  constexpr float ForMouse = 34, Between = 4;
  return std::max(ForMouse, canvas_->finger() / Growth() - Between);
}

ObjectPanel& ObjectPanel::Make() {
  if (!Instance) {
    Instance = WorkCanvas("ObjectPanel").node().Add<ObjectPanel>();
    Instance->Build();
  }
  return *Instance.Get();
}

void ObjectPanel::Build() {
  canvas_ = node().Get<Canvas>();
  canvas_->SetEnabled(false);
  Box& card = CreatorUI::Card(node(), "Card", ColorRole::Surface, 16, 0, 0);
  UI::ScreenPieces::Add(card);
  card.SetSize({Width, 100});
  card.node().Add<UI::QueltCalmPanel>();
  card.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  card_ = card;
  BuildHead(card);
  Box& body = CreatorUI::Column(card, "ModifyUI", BelowTabs, {BodySide, BodySide, 0, Foot});
  CreatorUI::List list = CreatorUI::Scroll(body, "Pages");
  scroll_ = list.view;
  pages_ = list.content;
  ColumnLayout& column = *pages_->node().Get<ColumnLayout>();
  column.SetPadding({0, 0, 8, 8});
  // On phones, the tabs scroll away with their page, which has all the height then.
  const bool phone = UI::QueltPhoneSize::IsPhone();
  Box& above = phone ? list.content : body;
  Box& tabs = Factory::Rect(above, "Tabs");
  Factory::FillWidth(tabs);
  tabGround_ = firstRow_ = tabs;
  const auto scrolls = [&]() -> Box& { return SideScroll::Build(tabs, "Added", TabHeight(), TabGap).content(); };
  if (phone) {  // one row leaves more of the page to see
    Factory::Row(tabs, TabGap, TabsInset);
    tabs_ = added_ = scrolls();
  } else {
    Factory::Column(tabs, TabGap, TabsInset);
    firstRow_ = CreatorUI::Row(tabs, "First", TabGap);
    Box& always = Factory::Rect(*firstRow_, "Always");
    always.node().Add<WrapLayout>([](WrapLayout& made) { made.SetSpacing({TabGap, TabGap}); });
    Factory::FillWidth(always);
    tabs_ = always;
    added_ = scrolls();
  }
  Box& note = CreatorUI::Row(above, "LockedNote", 8, 30);
  CreatorUI::Icon(note, "lock", 16, ColorRole::Warning);
  CreatorUI::Label(note, "parts.locked.note", TextRole::Caption, ColorRole::TextSecondary).SetWrap(true);
  note.node().SetActive(false);
  lockedNote_ = note.node();
  scroll_->node().SetIndex(INT32_MAX);
  if (!phone) return;
  column.SetPadding({0, 0, 0, 8}).SetSpacing(BelowTabs);
  pages_ = CreatorUI::Column(list.content, "Page", 14, {0, 0, 8, 0});
}

void ObjectPanel::BuildHead(Node& card) {
  Box& head = CreatorUI::Row(card, "Head", 8, HeadHeight);
  head.node().Get<RowLayout>()->SetPadding({BodySide, 12, 6, 4});
  Label& title = CreatorUI::Words(head, "", TextRole::Subheading);
  constexpr float Smallest = 0.75f;  // long names are rather smaller than cut
  title.SetWrap(false).SetOverflow(Overflow::Ellipsis).pointerTarget = true;
  title.SetAutoSize(Smallest * title.format().size, title.format().size);
  Factory::Size(title, -1, 26, 0).SetMinWidth(0);
  UI::QueltTooltipTarget::Explain(&title, "object.rename.tip");
  title.node()
      .Add<::Button>([](::Button& button) { button.tinted = button.forKeys = false; })
      .clicked.Listen(Action<>(this, [this] { BeginRename(true); }));
  title_ = title;
  TextField& name = CreatorUI::Field(head, "object.renamePlaceholder", "", {}, -1, false, 36);
  name.ended.Listen(this, &ObjectPanel::Rename);
  name.limit = 64;
  CreatorUI::FieldBoxOf(name).SetActive(false);
  name_ = name;
  CreatorUI::IconButton(head, "RenameMark", "edit", "object.rename.tip", {this, [this] { BeginRename(true); }},
                        ControlSize::Small, ButtonVariant::Ghost);
  CreatorUI::Spring(head);
  CreatorUI::IconButton(head, "Deselect", "close", "object.deselect.tip",
                        Action<>([] { QueltInspectorTabs::letGo.Get()(); }), ControlSize::Small, ButtonVariant::Ghost);
}

// ---- pages

template <class F>
void ObjectPanel::DropPages(F unwanted) {
  std::erase_if(*all_, [&](const std::unique_ptr<Page>& page) {
    if (!unwanted(*page)) return false;
    if (open_ == page.get()) open_ = nullptr;
    DestroyNow(page->button->node());
    DestroyNow(page->content->node());
    if (page->heading) DestroyNow(*page->heading);
    return true;
  });
}

void ObjectPanel::DropPage(std::string_view id) {
  DropPages([&](const Page& page) { return page.tab->Id() == id; });
}

void ObjectPanel::TakeTabs(const std::vector<Own<InspectorTab>>& tabs) {
  DropPages([&](const Page& page) { return std::ranges::find(tabs, page.tab) == tabs.end(); });
  for (const Own<InspectorTab>& tab : tabs) {
    if (std::ranges::none_of(*all_, [&](const auto& page) { return page->tab == tab; })) AddPage(tab);
  }
  std::ranges::stable_sort(*all_, {}, [](const auto& page) { return page->tab->Place(); });
  for (const auto& page : *all_) page->button->node().SetIndex(INT32_MAX);
  card_->node().Find("Deselect")->SetIndex(INT32_MAX);  // what closes a panel stands in its corner
  nextLook_ = 0;
}

void ObjectPanel::AddPage(const Own<InspectorTab>& tab) {
  const std::string id(tab->Id());
  auto page = std::make_unique<Page>();
  page->tab = tab;
  page->role = QueltObjectRoles::ForTab(id);
  if (id == Replace) {
    Box& head = *card_->node().Child("Head")->Get<Box>();
    page->button = CreatorUI::Button(head, tab->TitleKey(), ButtonVariant::Ghost, "swap_horiz", {}, ControlSize::Small,
                                     "replace.header.tip");
    page->button->node().name = "Tab_" + id;
  } else if (id == Roles || page->role) {
    const ObjectRole* role = page->role;
    page->button =
        role ? CreatorUI::Button(*added_, "", ButtonVariant::Ghost, role->icon, {}, ControlSize::Small)
             : CreatorUI::Button(*firstRow_, "parts.addChip", ButtonVariant::Secondary, "add", {}, ControlSize::Small);
    page->button->node().name = "Chip_" + id;
    const std::string tip = role ? role->lineKey : "roles.tab.tip";
    if (!tip.empty()) UI::QueltTooltipTarget::Explain(page->button.Get(), tip);
  } else {
    Box& row = tab->Place() < InspectorTab::Below ? *tabs_ : *added_;
    page->button = CreatorUI::Button(row, tab->TitleKey(), ButtonVariant::Ghost, "", {}, ControlSize::Small);
    page->button->node().name = "Tab_" + id;
  }
  if (id != Replace) {
    page->button->node().Get<RowLayout>()->SetPadding(TabPadding);
    Factory::Size(*page->button, -1, TabHeight());
  }
  if (auto* lock = page->button->node().Get<UI::QueltPressLock>()) lock->cooldown = 0;  // one looks to and fro
  UI::QueltButtonGround::Set(*page->button, UI::QueltButtonGround::Kind::Tab);
  page->button->node().SetActive(false);
  page->button->clicked.Listen(Action<>(this, [this, id] { Open(id); }));
  Box& content = CreatorUI::Column(*pages_, id + "Container", 10, {0, 0, 4, 4});
  content.node().SetActive(false);
  page->content = content;
  all_->push_back(std::move(page));
}

ObjectPanel::Page* ObjectPanel::Find(std::string_view id) {
  auto found = std::ranges::find_if(*all_, [&](const auto& page) { return page->tab->Id() == id; });
  return found == all_->end() ? nullptr : found->get();
}

// What happens with a thing comes before the figures of where it stands: what people do with it, what a text or a
// picture shows, and how all others behave.
ObjectPanel::Page* ObjectPanel::WhatItDoes() const {
  Page* first = nullptr;
  for (const auto& page : *all_) {
    if (!page->applies || !page->role || (page->role->category != "interaction" && page->role->category != "game"))
      continue;
    if (!first || page->role->order < first->role->order) first = page.get();
  }
  for (std::string_view id :
       {"screen", KindOf(*object_) == UI::QueltObjectKinds::Kind::Model ? "physics" : "look", "physics"}) {
    const auto found = std::ranges::find_if(*all_, [&](const auto& page) { return page->tab->Id() == id; });
    if (!first && found != all_->end() && (*found)->applies) first = found->get();
  }
  return first;
}

void ObjectPanel::Open(std::string_view id) {
  Page* page = Find(id);
  if (!page || !page->applies) return;
  asked_ = true;
  Activate(page);
}

void ObjectPanel::OpenSoon(std::string_view id) {
  *pending_ = id;
  pendingUntil_ = Clock::RealTime() + SoonSeconds;
  nextLook_ = 0;
}

void ObjectPanel::Rebuild(std::string_view id) {
  if (Page* page = Find(id)) page->stale = true;
  nextLook_ = 0;
}

// Pages may also offer documents of their maker, and some of their words don't follow the language by themselves.
std::string ObjectPanel::Said(const InspectorTab& tab) const {
  return tab.Said(*object_) + "|" + std::to_string(CreatorLists::documentsRead) + QueltLoc::Language();
}

bool ObjectPanel::ShowsAll(const InspectorTab& tab) {
  const Page* page = Find(tab.Id());
  return page && page->built && !page->stale && object_ && page->said == Said(tab);
}

void ObjectPanel::KeepPage(const InspectorTab& tab) {
  Page* page = Find(tab.Id());
  if (page && page->built && object_) page->said = Said(*page->tab);
}

// ---- the chosen thing

void ObjectPanel::OnLateFrame() {
  RuntimeMadeObject* object = QueltInspectorTabs::Selected();
  if (!(object_ == object) && (*Waits)()) object = nullptr;
  const bool chosen = !(object_ == object) || (object != nullptr) != canvas_->enabled();
  if (chosen) Show(object);
  if (!object) return;
  const bool look = chosen || Clock::RealTime() >= nextLook_;
  if (look) Look(chosen);
  ShowPage(look);
  ShowLock();
  FitHeight();
}

// A locked thing stays where it is.
void ObjectPanel::ShowLock() {
  Page* place = Find("place");
  const bool locked = object_->Props().locked;
  lockedNote_->SetActive(locked && place && open_ == place);
  if (!place) return;
  Group& group = place->content->node().Need<Group>();
  group.SetAlpha(locked ? 0.5f : 1);
  group.SetInteractable(!locked);
}

void ObjectPanel::Show(RuntimeMadeObject* object) {
  BeginRename(false);
  object_ = Ref<RuntimeMadeObject>(object);
  for (const auto& page : *all_) page->built = false;
  if (!object) asked_ = false;
  canvas_->SetEnabled(object);
  // A phone has room for one panel, at the right.
  const float phone = DeviceManager::IsMobile();
  card_->SetAnchors({phone, 1})
      .SetPivot({phone, 1})
      .SetAnchoredPosition(
          {phone ? -UI::QueltSharedHud::Corner(0).x : UI::ScreenPlaces::BesideRail(), -UI::RightPanels::Top()});
  card_->node().SetLocalScale(One * Growth());
  if (!object) CreatorUI::LetGoOfKeyboard(node());
}

void ObjectPanel::Look(bool chosen) {
  nextLook_ = Clock::RealTime() + Every;
  const RuntimeMadeObject& object = *object_;
  // A text without a name goes by its words, which can be read on its page.
  const bool mayBe = object.mytype == "mytext" && object.features.empty();
  const auto* words = mayBe ? object.node().Below<ElementText>() : nullptr;
  const bool isText = words && words->label->text() == object.myName;
  const std::string name =
      isText ? QueltLoc::Get(UI::QueltObjectKinds::Key(UI::QueltObjectKinds::Kind::Text)) : NameOf(object);
  if (title_->text() != name) {
    title_->SetText(name);
    ShowTitle();
  }
  bool hidesPhysics = false;
  Page* first = nullptr;
  auto ask = [&](const Page& page, bool (InspectorTab::*question)(const RuntimeMadeObject&) const) {
    try {
      return ((*page.tab).*question)(object);
    } catch (...) {
      return false;
    }
  };
  for (const auto& page : *all_) {
    page->applies = ask(*page, &InspectorTab::Applies);
    if (!page->applies) continue;
    hidesPhysics |= ask(*page, &InspectorTab::HidesPhysics);
    if (!first && ask(*page, &InspectorTab::OpensFirst)) first = page.get();
  }
  for (const auto& page : *all_) {
    if (hidesPhysics && (page->tab->Id() == "physics" || page->tab->Id() == "collider")) page->applies = false;
    page->button->node().SetActive(page->applies);
    if (!page->applies) page->built = false;
  }
  SortTabs();
  if (Page* wanted = pending_->empty() ? nullptr : Find(*pending_); wanted && wanted->applies) {
    pending_->clear();
    first = wanted;
    chosen = true;
  } else if (Clock::RealTime() > pendingUntil_) {
    pending_->clear();
  }
  if (chosen && !first && !(asked_ && open_ && open_->applies)) first = WhatItDoes();
  if (chosen && first) Activate(first);
  if (open_ && open_->applies) return;
  auto any = std::ranges::find_if(*all_, [](const auto& page) { return page->applies; });
  Activate(any == all_->end() ? nullptr : any->get());
}

void ObjectPanel::Activate(Page* page) {
  if (open_ == page) return;
  if (open_) open_->content->node().SetActive(false);
  open_ = page;
  for (const auto& other : *all_) other->button->SetSelected(other.get() == page);
  ShowTitle();
  if (!page) return;
  page->content->node().SetActive(true);
  scroll_->SetPosition({0, 1});
  scroll_->Stop();
  if (auto* row = page->button->node().Above<SideScroll>()) row->Show(*page->button->node().Get<Box>());
}

void ObjectPanel::ShowPage(bool look) {
  if (!open_) return;
  Page& page = *open_;
  if (!page.built) {
    CreatorUI::Clear(*page.content);  // it shows another thing
    return Fill(page);
  }
  try {
    if (look && Said(*page.tab) != page.said) page.stale = true;
    if (look) page.tab->Tick(*object_);
  } catch (...) {
    LogEscaped("[QueltInspectorTabs] A page", std::current_exception());
  }
  // Its heading may be in use as well.
  if (page.stale) PageRefill::Ask(card_->node(), {&page.content->node()}, {this, [this, &page] { Fill(page); }});
}

void ObjectPanel::Fill(Page& page) {
  if (!object_) return;
  page.built = true;
  page.stale = false;
  CreatorUI::QuietHints = true;
  try {
    page.said = Said(*page.tab);
    page.tab->Build(*page.content, *object_);
    (*QueltInspectorTabs::Built)(page.tab->Id(), *page.content, *object_);
  } catch (...) {
    LogEscaped("[QueltInspectorTabs] A page", std::current_exception());
  }
  CreatorUI::QuietHints = false;
  if (page.heading) DestroyNow(*page.heading);
  if (auto* heading = page.content->node().Below<NameHead>()) {
    page.heading = heading->node();
    page.heading->SetParent(card_->node().Child("Head"), Keep::Local);
    page.heading->SetIndex(0);
    LookLikeTitle(*page.heading->Below<UI::QueltField>());
    if (!DeviceManager::IsMobile()) page.heading->Add<AsWideAsName>();
    Node& kind = *page.heading->Child("Pill");
    kind.SetActive(kind.Below<Label>()->text() != page.button->label->text());  // nobody needs to read it twice
    kind.SetIndex(INT32_MAX);
  }
  ShowTitle();
}

// Behind the tabs come the object's roles by their order, and at the end the way to more.
void ObjectPanel::SortTabs() {
  std::vector<Page*> roles;
  for (const auto& page : *all_) {
    if (page->role && page->applies) roles.push_back(page.get());
  }
  std::ranges::stable_sort(roles, {}, [](const Page* page) { return page->role->order; });
  for (const Page* page : roles) {
    const std::string words = QueltObjectRoles::ChipOf(*page->role, *object_);
    if (page->button->label->text() != words) page->button->label->SetText(words);
  }
  const auto& added = added_->node().children();
  auto at = static_cast<int>(added.size());
  const Page* more = Find(Roles);
  const bool offers = more && more->applies;
  for (const Page* page : std::views::reverse(roles)) page->button->node().SetIndex(--at);
  float first = Layout::Preferred(*tabs_, 0);
  Label* words = offers ? more->button->label.Get() : nullptr;
  if (words) {
    const float beside = words->node().active() ? 0 : words->Preferred().x + TabGap;
    first += Layout::Preferred(*more->button->node().Get<Box>(), 0) + beside + TabGap;
  }
  if (tabs_ != added_) return FitAdded(SpaceTabs(first, words));
  if (words) words->node().SetActive(first <= TabRoom());
}

// Large letters need more room. Before "Add" is only a sign, and the first row takes a second line, its tabs come
// closer to each other. Gives what all of them need then.
float ObjectPanel::SpaceTabs(float wide, Label* add) {
  constexpr float Close = 5;
  auto shown = std::views::filter(tabs_->node().children(), &Node::active);
  const auto count = std::ranges::distance(shown);
  if (!count) return wide;
  const Node* first = *shown.begin();
  const float inside = first->Get<RowLayout>()->padding().right, sides = 2 * static_cast<float>(count) - 1;
  float needed = wide + (TabPadding.right - inside) * sides;
  const float closer = (TabPadding.right - Close) * sides;
  if (add) {
    const bool says = needed - closer <= TabRoom();
    add->node().SetActive(says);
    if (!says) needed -= add->Preferred().x + TabGap;
  }
  const bool isTight = needed > TabRoom();
  const float beside = isTight ? Close : TabPadding.right;
  for (const Node* tab : tabs_->node().children())
    tab->Get<RowLayout>()->SetPadding({tab == first ? TabPadding.left : beside, beside, 0, 0});
  return isTight ? needed - closer : needed;
}

float ObjectPanel::TabRoom() const { return tabGround_->width() - TabsInset.Along(0); }

// What makes this object special stands in the first row, too, where there is room for it. In a row of its own, its
// signs go before its words.
void ObjectPanel::FitAdded(float first) {
  float signs = 0, all = 0;
  auto shown = std::views::filter(added_->node().children(), &Node::active);
  for (const Node* tab : shown) {
    const Image* sign = tab->Get<QueltButton>()->iconImage.Get();
    const float wide = sign ? Layout::Preferred(sign->box(), 0) + tab->Get<RowLayout>()->spacing() : 0;
    signs += wide;
    all += Layout::Preferred(*tab->Get<Box>(), 0) + TabGap + (sign && !sign->node().active() ? wide : 0);
  }
  const bool isBeside = all > 0 && first + all <= TabRoom();
  for (const Node* tab : shown) {
    if (Image* sign = tab->Get<QueltButton>()->iconImage.Get())
      sign->node().SetActive(all <= TabRoom() || all - signs > TabRoom());
  }
  Node& row = added_->node().Above<SideScroll>()->node();
  row.SetActive(all > 0);
  Node& under = isBeside ? firstRow_->node() : tabGround_->node();
  if (row.parent() == &under) return;
  row.SetParent(&under, Keep::Local);
  row.SetIndex(1);
  Factory::Size(*tabs_, -1, -1, isBeside ? 0 : 1);  // "Add" keeps its place at the end
}

// As high as the page, as far as the screen has room for it.
void ObjectPanel::FitHeight() {
  Box& view = *scroll_->node().Get<Box>();
  // In whole units: for less than one, there would be a bar that scrolls nothing.
  const float top = view.Corners()[1].y / std::max(canvas_->Scale(), 0.01f),
              room = std::max((top - CreatorPanel::Below()) / Growth() - Foot, 60.0f);
  const float height = std::min(std::ceil(Layout::Preferred(*scroll_->content(), 1)), room);
  auto& size = Factory::Size(*scroll_, -1, -1, 1);
  if (std::abs(size.height().preferred - height) > 0.5f) size.SetMinHeight(height).SetPreferredHeight(height);
}

// ---- its name

// Where a page has a field for the name, that stands in the place of the title, and looks like it.
void ObjectPanel::ShowTitle() {
  const Node* own = open_ ? open_->heading.Get() : nullptr;
  for (const auto& page : *all_) {
    if (page->heading) page->heading->SetActive(page->heading.Get() == own);
  }
  card_->node().Child("Head")->Get<RowLayout>()->SetPadding({own ? BodySide - NameSide : BodySide, 12, 6, 4});
  const bool shown = !own && !CreatorUI::FieldBoxOf(*name_).active();
  title_->node().SetActive(shown);
  card_->node().Child("Head")->Child("Spring")->SetActive(shown || (own && !DeviceManager::IsMobile()));
  Node& pencil = *card_->node().Find("RenameMark");
  pencil.SetActive(own ? !DeviceManager::IsMobile() : shown);
  if (shown) FitTitle(pencil);
}

// Long names need the room of the pencil: a press on the name does the same. The longest have two lines.
void ObjectPanel::FitTitle(Node& pencil) {
  constexpr float Line = 26, Lines = 48, Smallest = 0.95f;
  const auto isTight = [&] {
    Layout::Rebuild(*card_->node().Child("Head"));
    // On phones, much smaller letters couldn't be read.
    return UI::QueltPhoneSize::IsPhone() ? title_->box().width() < Smallest * title_->Preferred().x
                                         : title_->layout().cut();
  };
  title_->SetWrap(false);
  Factory::Size(*title_, -1, Line);
  if (!isTight()) return;
  pencil.SetActive(false);
  if (!isTight()) return;
  title_->SetWrap(true).SetMaxLines(2);
  Factory::Size(*title_, -1, Lines);
}

void ObjectPanel::BeginRename(bool begins) {
  if (begins && open_ && open_->heading) {
    auto& own = *open_->heading->Below<TextField>();
    own.StartTyping();
    return own.SelectAll();
  }
  Node& field = CreatorUI::FieldBoxOf(*name_);
  if (begins == field.active()) return;
  field.SetActive(begins);
  ShowTitle();
  if (!begins) return;
  name_->SetQuietly(GivenName(*object_));
  name_->StartTyping();
  name_->SelectAll();
}

void ObjectPanel::Rename(const std::string& typed) {
  const std::string name = Text::Trim(typed);
  const bool changes = object_ && !name.empty() && name != GivenName(*object_);
  BeginRename(false);
  if (!changes) return;
  title_->SetText(name);
  QueltRecords::Rename(*object_, name);
  UI::QueltToasts::ShowQuiet(QueltLoc::Get("feedback.renamed"), "check_circle", 2);
}

}  // namespace Quelt::Creator
