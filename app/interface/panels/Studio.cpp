/*
 * Builds the window in which documents are made, and keeps its areas, bar and keys in step with
 * its size and state. Make() creates the stage, the bar and the columns asked for, then adds a
 * StudioFrame, which calls Fit() on a resize and Work() in each frame. Fit() decides which columns
 * stand beside the stage and ends in FitBar(). Work() refreshes the saved mark and the buttons,
 * runs FitBar() too, and reads the keys while this window holds the focus. Buttons and keys share
 * the entries of `offers_`, which features fill through Let().
 */
#include "app/interface/panels/Studio.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltWorkLetters.h"
#include "app/interface/panels/StudioChip.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFairSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "base/Text.h"
#include "engine/files/Pixels.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltHoldsFocus;

namespace {

constexpr float StripSide = 22;
constexpr float BarHeight = 64, ListWidth = 300, PhoneSide = 37.5f, PhoneHeight = 610;
constexpr float TabletWidth = 1200;  // they are higher for their width, and have room for the whole bar
constexpr float RoomForList = 1000;  // below, it comes when asked for
// The least widths in a small window, so that no part covers another.
constexpr float ListLeast = 240, DetailsLeast = 300, StageUsual = 560, StageLeast = 360;
constexpr float LeastBesidePortrait = 640;  // whoever makes a body has to see it

// The margin that a phone's rim and the fingers at it need.
float SideMargin() { return UI::QueltPhoneSize::IsPhone() ? PhoneSide : 12; }

// Below this width, they come with what is chosen.
float RoomForDetails() { return UI::QueltPhoneSize::IsPhone() ? 1300 : 1400; }

struct DeedLook {
  std::string_view name, icon, key;
  ButtonVariant variant;
};
// The order has to be that of the first four values of Deed, since BuildBar() uses the index here
// as the index into `offers_`. A look without a key becomes a button with an icon alone.
constexpr DeedLook Looks[] = {{"Undo", "undo", "", ButtonVariant::Ghost},
                              {"Redo", "redo", "", ButtonVariant::Ghost},
                              {"Preview", "visibility", "studio.preview", ButtonVariant::Primary},
                              {"Start", "play_arrow", "studio.start", ButtonVariant::Secondary}};

Box& Panel(Node& parent, std::string name) {
  return Factory::Panel(parent, std::move(name), ColorRole::Surface, 0).box();
}

// `from` serves as the pivot too, so the line lies inside the edge it marks. {0, 0} to {1, 0} with
// size {0, 1} is a line one unit high along the whole lower edge.
void Line(Node& panel, Vector2 from, Vector2 to, Vector2 size) {
  Image& line = Factory::Divider(panel, "Line");
  CreatorUI::Loose(line);
  line.box().SetAnchors(from, to).SetPivot(from).SetSizeDelta(size).SetAnchoredPosition({});
}

// A row at one end of the bar, as wide as what it holds.
Node& BarEnd(Node& bar, std::string name, float side) {
  // `side` is 0 for the left end and 1 for the right. As both anchor and pivot it pins the outer
  // edge at the margin, so the row grows towards the middle when its contents do.
  Box& row = Factory::Rect(bar, std::move(name)).node().Need<Box>();
  row.SetAnchors({side, 0}, {side, 1}).SetPivot({side, 0.5f}).SetSizeDelta({0, 0});
  row.SetAnchoredPosition({side > 0 ? -SideMargin() : SideMargin(), 0});
  Factory::Row(row, 8, {}, Align::MiddleLeft);
  row.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred);
  return row.node();
}

using Parts = std::vector<Node*>;

// What a part takes of its row while it is shown.
float WidthOf(const Node& part) {
  // The part has to lie directly in a row, whose spacing is counted along: a label that prefers 60
  // in a row with spacing 8 takes 68. FitBar() also asks this of hidden parts, to learn whether
  // they would fit again.
  const auto* label = part.Get<Label>();  // its box is as wide as when it was last shown
  return (label ? label->Preferred().x : part.Get<Box>()->width()) + part.parent()->Get<RowLayout>()->spacing();
}

// What adds a row stands right below the last one, and at the foot of the list once that scrolls.
class AsHighAsRows final : public Component {
 public:
  void OnLateFrame() override {
    const float high = node().Get<ScrollView>()->content()->height();
    if (std::exchange(high_, high) != high) node().Need<LayoutSize>().SetPreferredHeight(high);
  }

 private:
  // No real height is -1, so the first frame writes the height even of an empty list. After that,
  // only a change touches the layout.
  float high_ = -1;
};

}  // namespace

// Follows the window's size, and hears the keys.
class StudioFrame final : public Component, public SizeHandler {
 public:
  Ref<Studio> studio;
  void OnResized() override {
    if (studio) studio->Fit();
  }
  void OnFrame() override {
    if (studio) studio->Work();
  }
};

Own<Studio> Studio::Make(std::string name, const Setup& setup) {
  auto studio = ::Make<Studio>();
  studio->setup_ = setup;
  studio->window_ = CreatorUI::MakeWindow(std::move(name));
  ::Canvas& canvas = *studio->window_->canvas;
  canvas.node().Add<UI::QueltWorkLetters>();
  // Phones and tablets get their scale in Fit() instead.
  if (!DeviceManager::IsMobile()) canvas.node().Add<UI::QueltFairSize>();
  studio->window_->Closing.Listen(studio.Get(), [studio = studio.Get()] { studio->Closing(); });
  canvas.node().Get<QueltHoldsFocus>()->escape = {studio.Get(), &Studio::Escape};

  Node& all = studio->window_->card->node();
  studio->stage_ = Factory::Rect(all, "Stage");
  if (setup.strip) {
    Box& strip = Panel(all, "Strip");
    Factory::Row(strip, 20, {std::max(SideMargin(), StripSide), std::max(SideMargin(), 14.0f), 0, 0});
    Line(strip, {0, 0}, {1, 0}, {0, 1});
    studio->strip_ = strip;
  }
  if (setup.details) studio->BuildDetails();
  if (setup.list) studio->BuildList();
  studio->BuildBar(setup);
  // Comes after BuildBar(), because the calls of the frame lead to FitBar(), which uses the parts
  // of the bar without asking whether they are there.
  all.Add<StudioFrame>([&](StudioFrame& frame) { frame.studio = studio; });
  studio->Fit();
  return studio;
}

Studio::~Studio() = default;

void Studio::Show(bool on) {
  window_->Show(on);
  if (on) Fit();
}

// ---- the bar

void Studio::BuildBar(const Setup& setup) {
  Box& bar = Panel(window_->card->node(), "Bar");
  bar.SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetSizeDelta({0, BarHeight}).SetAnchoredPosition({});
  Line(bar, {0, 0}, {1, 0}, {0, 1});
  bar_ = bar;
  Node& left = BarEnd(bar, "Left", 0);
  left_ = left;
  // Lines the title up with the contents of the strip: max(12, 22) = 22. On a phone the margin of
  // 37.5 is the larger one, so nothing would change there.
  if (setup.backKey.empty() && (!setup.list || !UI::QueltPhoneSize::IsPhone()))  // the title, as in other windows
    left.Get<Box>()->SetAnchoredPosition({std::max(SideMargin(), StripSide), 0});
  if (setup.list) {
    // Fit() shows this button only while the window is too narrow for the list. It flips
    // `listOpen_`, and Fit() then lays the list over the stage or takes it away.
    lists_ = CreatorUI::IconButton(left, "List", "menu", "studio.list.tip", {this, [this] {
                                                                               listOpen_ = !listOpen_;
                                                                               Fit();
                                                                             }});
  }
  if (!setup.backKey.empty()) {
    WayBack::Add(left, setup.backKey, {this, [this] { Closing(); }});
    Factory::Size(Factory::Divider(left, "Divider", true), 1, 28, -1, 0);
  }
  name_ = Factory::Text(left, "Name", TextRole::Subheading, "", "", Align::MiddleLeft);
  name_->SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  pencil_ = CreatorUI::IconButton(left, "Rename", "edit", "studio.rename", {this, &Studio::Rename}, ControlSize::Small,
                                  ButtonVariant::Ghost);
  pencil_->node().SetActive(false);
  saved_ = StudioChip::Build(left, "Saved", {this, [this] { again_(); }});
  toDo_ = StudioChip::Build(left, "ToDo", {this, &Studio::OpenToDo});
  for (StudioChip* chip : {saved_.Get(), toDo_.Get()}) chip->node().SetActive(false);

  const bool isPhone = UI::QueltPhoneSize::IsPhone();  // there, buttons fill the bar
  Box& tabs = Factory::Rect(bar, "Tabs");
  Factory::Row(tabs, 4, isPhone ? Padding{} : Padding{4, 4, 4, 4});
  Factory::Size(tabs).SetMinHeight(44);
  tabs.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  // Only a start: FitBar() moves the tabs sideways whenever the ends of the bar come too near.
  tabs.SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({}).SetSize(1, 44);
  tabs.node().SetActive(false);
  tabs_ = tabs;

  Node& right = BarEnd(bar, "Right", 1);
  right_ = right;
  Image& languages = Factory::Panel(right, "Languages", ColorRole::SurfaceSunken, 10);
  Factory::Row(languages, 2, isPhone ? Padding{} : Padding{3, 3, 3, 3});
  Factory::Size(languages, -1, 40);
  languages.node().SetActive(false);
  languages_ = languages.box();
  for (size_t i = 0; i < std::size(Looks); ++i) {
    const DeedLook& look = Looks[i];
    // Looks the offer up when pressed, not now, so Let() may come later or replace the action at
    // any time.
    const Action<> press(this, [this, i] { offers_[i].press(); });
    const std::string tip = "studio." + Text::Lower(look.name) + ".tip";
    QueltButton& button =
        look.key.empty() ? CreatorUI::IconButton(right, "", look.icon, tip, press, ControlSize::Medium, look.variant)
                         : CreatorUI::Button(right, look.key, look.variant, look.icon, press, ControlSize::Medium, tip);
    button.node().name = look.name;
    button.node().SetActive(false);
    offers_[i].button = button;
  }
  // Never shown. It holds the place between the deeds and the cross, where SetMore() puts its
  // menu.
  Factory::Rect(right, "MorePlace").node().SetActive(false);
  CreatorUI::IconButton(right, "Close", "close", "common.close",
                        {this,
                         [this] {
                           // Listeners have to read ByCross while Closing is being told, since it
                           // is false again right after. The arrow raises the same event without
                           // setting it. Being static, it can be reset even when a listener has
                           // let the studio go.
                           ByCross = true;
                           Closing();
                           ByCross = false;
                         }},
                        ControlSize::Medium, ButtonVariant::Ghost);
}

// Without `renamed`, F2 does nothing either, since ReadKeys() asks for the same action. `longest`
// is kept for the prompt that Rename() opens.
void Studio::SetName(std::string_view name, Action<const std::string&> renamed, int longest) {
  name_->SetText(name);
  longestName_ = longest;
  renamed_ = std::move(renamed);
  pencil_->node().SetActive(bool(renamed_));
}

void Studio::Rename() {
  // The bar shows the new name before the feature hears of it, so the callback doesn't have to
  // call SetName() again.
  AskName(name_->text(), longestName_, {this, [this](const std::string& name) {
                                          name_->SetText(name);
                                          renamed_(name);
                                        }});
}

void Studio::AskName(const std::string& now, int longest, Action<const std::string&> renamed) {
  UI::QueltPrompt::Ask(QueltLoc::Get("studio.rename"), "", {{"", now, "", false, longest}}, "common.ok", {},
                       [now, renamed = std::move(renamed)](const UI::QueltPrompt::Values& values) {
                         // Trimmed before it is compared, so " Quiz " in place of "Quiz" counts as
                         // unchanged and spaces alone as empty. In both cases `renamed` isn't
                         // called.
                         const std::string name = Text::Trim(values[0]);
                         if (!name.empty() && name != now) renamed(name);
                       });
}

// Most saving is over before anybody could read that it goes on.
void Studio::SetSaved(SavedMark mark, Action<> again) {
  // Replaced on each call, also by an empty action: whoever wants a retry has to hand it in
  // together with the mark that offers it.
  again_ = std::move(again);
  if (mark != Saving) {
    savingSince_ = 0;
    return ShowSaved(mark);
  }
  // Only starts the clock; Work() shows the mark once half a second has passed. Saving that starts
  // at 10.0 and ends at 10.3 is never announced. A second call with Saving keeps the first start,
  // so repeated calls can't put the mark off.
  if (savingSince_ <= 0) savingSince_ = Clock::RealTime();
}

void Studio::ShowSaved(SavedMark mark) {
  // FitBar() reads this to decide how early the words of the mark get their room.
  savedMark_ = mark;
  saved_->node().SetActive(true);
  saved_->Say(mark);
}

void Studio::SetToDo(std::vector<ToDo> checks) {
  checks_ = std::move(checks);
  // Required checks come first, and within both groups the order of the caller stays. OpenToDo()
  // lists them just so.
  std::ranges::stable_partition(checks_, [](const ToDo& check) { return !check.isOptional; });
  toDo_->node().SetActive(!checks_.empty());
  size_t due = 0;
  // Counts what is wrong, not the entries: two required checks with counts 2 and 1 and an optional
  // one with 3 give 3. With optional ones alone, the chip says that all is ready but can still be
  // opened.
  for (const ToDo& check : checks_) due += check.isOptional ? 0 : check.count;
  if (due)
    toDo_->Say("error", "studio.toDo", ColorRole::Warning, {due});
  else
    toDo_->Say("info", "studio.ready", ColorRole::TextSecondary);  // no second tick beside that of the saved mark
}

void Studio::OpenToDo() {
  std::vector<QueltContextMenu::Item> items;
  for (const ToDo& check : checks_) {
    const char* icon = check.isOptional ? "info" : "error";
    items.push_back(QueltContextMenu::Item::Literal(check.words, icon, check.show));
  }
  const auto corners = toDo_->node().Get<Box>()->Corners();
  QueltContextMenu::Open({corners[0].x, corners[0].y}, items);
}

void Studio::AddTab(std::string id, std::string_view icon, std::string_view key, Action<> open) {
  QueltButton& button = CreatorUI::Button(*tabs_, key, ButtonVariant::Ghost, icon, {this, [this, id] { OpenTab(id); }},
                                          ControlSize::Small, key);
  button.node().name = "Tab_" + id;
  UI::QueltButtonGround::Set(button, UI::QueltButtonGround::Kind::Tab);
  // Has to run before the tab is added below: for the first tab `allTabs_` is still empty and the
  // row stays hidden, for the second it holds one and the row appears.
  tabs_->node().SetActive(!allTabs_.empty());  // one alone needs no choice
  allTabs_.push_back({std::move(id), button, std::move(open)});
}

// AddTab() opens nothing by itself, so the feature has to call this once for its first tab. An
// unknown id, or that of the tab already open, does nothing.
void Studio::OpenTab(std::string_view id) {
  const auto wanted = std::ranges::find(allTabs_, id, &Tab::id);
  if (wanted == allTabs_.end() || tab_ == id) return;
  tab_ = id;
  for (const Tab& tab : allTabs_) tab.button->SetSelected(tab.id == tab_);
  // A copy, because the action may add tabs, which can move the entries of `allTabs_` while it
  // runs. `tab_` is set already, so tab() gives the new id inside it.
  const Action<> open = wanted->open;
  open();
}

// Builds the buttons anew each time. A click only calls `choose` and doesn't move the selection;
// for that, the feature calls this again with the new code.
void Studio::SetLanguages(const std::vector<Language>& all, std::string_view chosen,
                          Action<const std::string&> choose) {
  CreatorUI::Clear(*languages_);
  languages_->node().SetActive(all.size() > 1);
  for (const Language& language : all) {
    // The button keeps its own copy of the code, as it lives on after `all` is gone.
    const std::string code = language.code;
    QueltButton& button = CreatorUI::Button(*languages_, "", ButtonVariant::Ghost, "",
                                            Action<>([choose, code] { choose(code); }), ControlSize::Small);
    button.node().name = code;
    button.label->SetText(Text::Upper(code));
    button.SetSelected(code == chosen);
    if (!language.missing) continue;
    Image& dot = CreatorUI::Dot(button, CreatorUI::C(ColorRole::Warning), 8);
    CreatorUI::Loose(dot);
    dot.box().SetAnchors({1, 1}).SetPivot({1, 1}).SetAnchoredPosition({-4, -4});
  }
}

void Studio::SetMore(CreatorUI::MenuItems items) {
  if (Node* old = right_->Child("More")) DestroyNow(*old);
  // Asks the feature for its items on each call, so they can follow the state of the document.
  // Once the studio is gone, the list is empty and `items` isn't called.
  const auto whileOpen = [items = std::move(items), studio = ::Ref<Studio>(*this)] {
    return studio ? items() : std::vector<UI::QueltContextMenu::Item>();
  };
  CreatorUI::MoreMenu(*right_, whileOpen, "list.more.tip", ControlSize::Medium)
      .node()
      .SetIndex(right_->Child("MorePlace")->index());
}

// ---- what people do

void Studio::Let(Deed deed, Action<> press, std::function<bool()> usable) {
  // An empty `press` withdraws the deed: its button goes, and its key does nothing. An empty
  // `usable` means that it can be used whenever there is a press. Deeds after the first four have
  // no button, only keys.
  Offer& offer = offers_[deed];
  offer.press = std::move(press);
  offer.usable = std::move(usable);
  if (offer.button) offer.button->node().SetActive(bool(offer.press));
}

void Studio::Escape() {
  // One press, one step: a list that was opened over the stage closes first, and what is chosen
  // stays. Only the next press drops the choice. Dropped is raised even if nothing was chosen.
  if (std::exchange(listOpen_, false)) return Fit();
  ChooseNothing();
  Dropped();
}

void Studio::Work() {
  if (savingSince_ > 0 && Clock::RealTime() - savingSince_ > 0.5) {
    savingSince_ = 0;
    ShowSaved(Saving);
  }
  for (const Offer& offer : offers_) {
    if (!offer.button || !offer.press) continue;
    const bool usable = !offer.usable || offer.usable();
    if (offer.button->interactable() != usable) offer.button->SetInteractable(usable);
  }
  // In each frame, because names, chips, tabs and offers change the bar without calling Fit().
  FitBar();
  const QueltHoldsFocus* own = window_->canvas->node().Get<QueltHoldsFocus>();
  // While something else holds the focus, its keys must not reach the document behind it.
  if (QueltHoldsFocus::Current() == own) ReadKeys();
}

void Studio::ReadKeys() {
  const bool typing = Editing::EditTypingFocus::Active();
  const auto does = [&](Deed deed) {
    const Offer& offer = offers_[deed];
    // Asked afresh at the key, since the button's state may date from before the last change.
    if (!offer.press || (offer.usable && !offer.usable())) return;
    // A copy, since the press may call Let() and so replace the action that is running.
    const Action<> press = offer.press;
    if (deed != Record) Editing::EditTypingFocus::Release();  // words stay where they were written
    press();
  };
  // This branch always returns, so with Control or Meta held none of the plain keys below are
  // read. Add, Record and the search work while one types; from `typing` on, the keys are left to
  // the text field.
  if (Keyboard::Control() || Keyboard::Meta()) {
    if (Keyboard::WentDown("n", Key::N)) return does(Add);
    if (Keyboard::WentDown("r", Key::R)) return does(Record);
    if (Keyboard::WentDown("f", Key::F) && search_ && search_->node().shown())
      return UI::QueltTabKey::Focus(search_->node());
    if (typing) return;
    if (Keyboard::WentDown("z", Key::Z)) return does(Keyboard::Shift() ? Redo : Undo);
    if (Keyboard::WentDown("y", Key::Y)) return does(Redo);
    if (Keyboard::WentDown("d", Key::D)) return does(Double);
    return;
  }
  // From here to F6 the keys work while one types, too. Only Delete is left to the text.
  if (Keyboard::Alt() && Keyboard::Struck(Key::Up)) return does(Up);
  if (Keyboard::Alt() && Keyboard::Struck(Key::Down)) return does(Down);
  if (Keyboard::WentDown(Key::F2) && renamed_) return Rename();
  if (Keyboard::WentDown(Key::F5)) return does(Preview);
  if (Keyboard::WentDown(Key::F6)) return FocusNextColumn();
  if (Keyboard::WentDown(Key::Delete) && !typing) does(Remove);
}

void Studio::FocusNextColumn() {
  std::vector<Node*> columns;
  for (const Ref<Box>& column : {listPanel_, stage_, detailsPanel_}) {
    if (column && column->node().shown()) columns.push_back(&column->node());
  }
  const EventSystem* events = EventSystem::Current();
  const Node* now = events ? events->selected() : nullptr;
  // Without a selection, the last column counts as the current one, so that the first is next. If
  // no column is shown, this wraps around, but neither loop below runs then.
  size_t at = columns.size() - 1;
  for (size_t i = 0; i < columns.size(); ++i) at = now && now->IsBelow(*columns[i]) ? i : at;
  // Skips columns without a usable control. From the last of three, (2 + 1) % 3 = 0 leads back to
  // the first. The final round is the current column itself, so one that stands alone still gets
  // the focus.
  for (size_t next = 1; next <= columns.size(); ++next) {
    for (Control* control : columns[(at + next) % columns.size()]->AllBelow<Control>(false)) {
      if (UI::QueltTabKey::Usable(control)) return UI::QueltTabKey::Focus(control->node());
    }
  }
}

// ---- its areas

void Studio::BuildList() {
  Box& panel = Panel(window_->card->node(), "List");
  listPanel_ = panel;
  Factory::Column(panel, 10, {SideMargin(), 12, 12, 12});
  search_ = CreatorUI::SearchBox(panel, {});
  CreatorUI::List list = CreatorUI::Scroll(panel, "Rows");
  // No flexible height here: AsHighAsRows sets the preferred one, which keeps the foot right below
  // the last row.
  Factory::Size(list.view, -1, -1, 1, 0);
  list.view.node().Add<AsHighAsRows>();
  list.content.node().Get<ColumnLayout>()->SetSpacing(2);
  list_ = list.content;
  // Other words give other rows, so the place scrolled to before means nothing any more.
  search_->changed.Listen(&list.view, [&view = list.view](const std::string&) { view.SetPosition({0, 1}); });
  listFoot_ = CreatorUI::Column(panel, "Foot", 8);
  Line(panel, {1, 0}, {1, 1}, {1, 0});
}

void Studio::ShowList(bool on) {
  listShown_ = on;
  // A list opened over the stage doesn't come back by itself when it is allowed again. While it is
  // off, Fit() counts it as fitting, which hides its button as well.
  listOpen_ = false;
  Fit();
}

void Studio::BuildDetails() {
  Box& panel = Panel(window_->card->node(), "Details");
  detailsPanel_ = panel;
  Factory::Column(panel, 10, {16, std::max(SideMargin(), 16.0f), 0, 14});
  detailsHead_ = CreatorUI::Row(panel, "Head", 10, 56);
  CreatorUI::List list = CreatorUI::Scroll(panel, "Fields");
  Factory::Size(list.view, -1, -1, 1, 1);
  details_ = list.content;
  detailsFoot_ = CreatorUI::Column(panel, "Foot", 8);
  Line(panel, {0, 0}, {0, 1}, {1, 0});
  detailsHead_->node().SetActive(false);
}

Box& Studio::Page(float width, std::string name) {
  CreatorUI::List list = CreatorUI::Scroll(*stage_, std::move(name));
  Factory::Stretch(list.view.node().Need<Box>());
  // The scroll bar lies in the margin: pages with and without one begin at the same place.
  list.view.SetVerticalBar(list.view.verticalBar(), ScrollView::Bars::WhenNeeded, 0);
  list.view.viewport()->SetOffsetMax({0, list.view.viewport()->offsetMax().y});
  Factory::Column(list.content, 0, {24, 24, 28, 28}, Align::UpperCenter).SetExpand(false, false);
  Box& page = Factory::Rect(list.content, "Content").node().Need<Box>();
  Factory::Column(page, 14);
  // The page stays at `width` however wide the stage gets. The column around it doesn't expand its
  // children either, and centres them.
  page.node().Need<LayoutSize>().SetPreferredWidth(width).SetFlexibleWidth(0).SetPriority(2);
  return page;
}

void Studio::ShowPage(std::string_view name) {
  // Goes through all that lies directly on the stage: anything there with another name is hidden
  // as well, and an unknown name leaves the stage empty.
  for (Node* page : stage_->node().children()) page->SetActive(page->name == name);
}

Box& Studio::Portrait() {
  // Hides the head, the fields and the foot; only the dividing line stays. `portrait_` then lets
  // Fit() keep the column open in narrower windows.
  for (Node* child : detailsPanel_->node().children()) child->SetActive(child->name == "Line");
  portrait_ = true;
  Box& whole = Factory::Rect(*detailsPanel_, "Portrait");
  CreatorUI::Loose(whole);
  Factory::Stretch(whole);
  whole.node().SetIndex(0);
  return whole;
}

// May be called again without ChooseNothing() in between, as the head is emptied first. `remove`
// belongs to the button in the head alone; the Delete key runs what Let() was given for Remove.
void Studio::Choose(std::string_view icon, std::string_view words, Action<> remove) {
  chosen_ = true;
  Node& head = detailsHead_->node();
  CreatorUI::Clear(head);
  head.SetActive(true);
  Factory::Size(CreatorUI::Icon(head, icon, 22, ColorRole::TextSecondary), 24, 24);
  Factory::Size(CreatorUI::Words(head, words, TextRole::BodyStrong).SetWrap(false).SetOverflow(Overflow::Ellipsis), -1,
                -1, 1);
  if (remove) {
    CreatorUI::IconButton(head, "Remove", "delete", "common.delete", remove, ControlSize::Small, ButtonVariant::Ghost);
  }
  Fit();
}

void Studio::ChooseNothing() {
  // Without a choice there is nothing to fit. This doesn't raise Dropped: only Escape() does.
  if (!std::exchange(chosen_, false)) return;
  detailsHead_->node().SetActive(false);
  Fit();
}

void Studio::Fit() {
  if (!window_ || !bar_) return;
  // Comes first, because all widths below count in scaled units. A screen of 2400 x 1080 gives
  // min(1.77, 2) = 1.77, so 610 units of height; one of 2048 x 1536 gives min(2.52, 1.71) = 1.71,
  // so 1200 units of width.
  if (DeviceManager::IsMobile())
    window_->canvas->SetScaler({.scaling = Canvas::Scaling::Pixels,
                                .factor = std::min(Screen::Size().y / PhoneHeight, Screen::Size().x / TabletWidth)});
  const float width = window_->card->width(), side = UI::QueltPhoneSize::IsPhone() ? PhoneSide : 0;
  const bool listFits = width >= RoomForList || !listShown_;
  const float besides = (listPanel_ && listShown_ && listFits ? ListWidth : 0) + setup_.detailsWidth;
  // A portrait can keep its column open earlier: with the list and details of 440, a width of 1380
  // leaves 1380 - 740 = 640, which is just enough.
  const bool roomy = width >= RoomForDetails() || (portrait_ && width - besides >= LeastBesidePortrait);
  if (detailsPanel_) {  // what comes first needs its distance from the bar
    auto& details = *detailsPanel_->node().Get<ColumnLayout>();
    details.SetPadding({16, std::max(SideMargin(), 16.0f), chosen_ ? 0.0f : 16.0f, 14});
  }
  // A list that is only opened for a moment doesn't count here, so it covers the stage instead of
  // narrowing it.
  const bool hasList = listPanel_ && listFits && listShown_, hasDetails = detailsPanel_ && (roomy || chosen_);
  float list = ListWidth, details = setup_.detailsWidth;
  // The list gives way first, then the details. At 1100 with details of 340, 1100 - 300 - 340 =
  // 460 is too little for the stage, so the list shrinks to 240; 860 - 560 = 300 is left for the
  // details, and the stage keeps 560.
  if (hasDetails && !roomy) {
    if (hasList && width - list - details < StageUsual - 1) list = ListLeast;
    const float besideList = width - (hasList ? list : 0) - 2 * side;
    // The inner min keeps the lower bound from passing the upper one where a feature asks for
    // details narrower than 300; std::clamp requires that.
    details = std::clamp(besideList - StageUsual, std::min(DetailsLeast, details), details);
  }
  const float left = hasList ? list + side : side, taken = details + side;
  // If the stage would get less than 360, it keeps its full width and the details cover part of
  // it. Without a list, details of 300 leave 400 of 700, but only 340 of 640, where they cover it.
  const float right = hasDetails && (roomy || width - left - taken >= StageLeast) ? taken : side;
  const float top = BarHeight, below = strip_ ? 2 * BarHeight : BarHeight;
  stage_->Fill(left, 0, right, below);
  if (strip_)
    strip_->SetAnchors({0, 1}, {1, 1})
        .SetPivot({0, 1})
        .SetOffsetMin({0, -below})
        .SetOffsetMax({right > side ? -right : 0, -top});
  // `edge` is 0 for the left and 1 for the right. The panel is wider by `side`, so that its ground
  // reaches the rim of a phone while its padding keeps the contents away. The list begins below
  // the strip, the details right below the bar, beside it.
  const auto column = [&](const Ref<Box>& panel, float edge, float wide, float from, bool shown) {
    if (!panel) return;
    panel->SetAnchors({edge, 0}, {edge, 1}).SetPivot({edge, 0.5f});
    panel->SetOffsetMin({edge > 0 ? -wide - side : 0, 0}).SetOffsetMax({edge > 0 ? 0 : wide + side, -from});
    panel->node().SetActive(shown);
  };
  column(listPanel_, 0, list, below, listShown_ && (listFits || listOpen_));
  column(detailsPanel_, 1, details, top, roomy || chosen_);
  if (lists_) lists_->node().SetActive(!listFits);
  FitBar();
}

// Where the bar has no room for all, first the tabs lose their icons, then the buttons and signs beside them their
// words, the most needed last. If that isn't enough, a long name ends earlier. Tabs keep their words: nobody knows
// their icons.
void Studio::FitBar() {
  constexpr float Between = 16, ShortestName = 100;
  static Parts words, icons;  // their room serves the next frame
  words.clear();
  icons.clear();
  const auto add = [](Parts& to, const Component* part) {
    // Asks whether the button or chip is shown, not the part itself: words that were hidden for
    // lack of room must stay candidates, or they would never return.
    if (part && part->node().parent()->active()) to.push_back(&part->node());
  };
  // The order is the rank: what is added first gets its room first.
  for (size_t i : {Start, Preview}) add(words, offers_[i].button->label.Get());
  add(words, toDo_->words.Get());
  const bool isCalm = savedMark_ == Saved || savedMark_ == Saving;  // then its sign says enough
  if (!isCalm) add(words, saved_->words.Get());
  if (const Node* back = left_->Child("Back")) add(words, back->Get<QueltButton>()->label.Get());
  if (isCalm) add(words, saved_->words.Get());
  for (const Tab& tab : allTabs_) add(icons, tab.button->iconImage.Get());
  // Widths are read from here on, so this frame's changes have to be laid out before.
  Layout::Update();
  const Box& left = *left_->Get<Box>();
  const auto leftEnd = [&] { return left.anchoredPosition().x + left.width() + Between; };
  const auto rightEnd = [&] { return SideMargin() + right_->Get<Box>()->width() + Between; };
  const float whole = name_->Preferred().x;
  // Counts the name at its full width, even if it is cut short now. Otherwise the last cut would
  // look like free room.
  const auto room = [&] { return bar_->width() - leftEnd() + name_->box().width() - whole - rightEnd(); };

  float free = room() - tabs_->width(), allIcons = 0;
  for (const Parts* parts : {&words, &icons}) {
    // Adds back what is shown now, so `free` is the room with all words and icons gone. The result
    // then doesn't depend on the last frame, and nothing flips back and forth.
    for (const Node* part : *parts) free += part->active() ? WidthOf(*part) : 0;
  }
  // Words that don't fit are passed over, and shorter ones after them still get a chance: with 100
  // free, widths of 80, 60 and 15 show the first and the third.
  for (Node* part : words) {
    const float width = WidthOf(*part);
    part->SetActive(width <= free);
    if (width <= free) free -= width;
  }
  for (const Node* part : icons) allIcons += WidthOf(*part);
  // All icons or none, from what the words left over.
  for (Node* part : icons) part->SetActive(allIcons <= free);
  Layout::Update();

  // What is still lacking is taken from the name: 200 wide with 40 too few gives 160. It stops at
  // 100, or at the full width of a shorter name.
  const float fits = std::clamp(whole + room() - tabs_->width(), std::min(ShortestName, whole), whole);
  // Smaller differences are let be, which spares a new layout in each frame.
  if (std::abs(fits - name_->box().width()) > 0.5f) {
    Factory::Size(*name_, fits);
    Layout::Update();
  }
  const float half = tabs_->width() / 2, middle = bar_->width() / 2;
  const float from = leftEnd(), to = bar_->width() - rightEnd();
  // In the middle of the bar unless an end reaches too far: with a bar of 1000, tabs of 300 and a
  // left end at 420, their middle moves from 500 to 570. The inner max keeps the bounds in order;
  // if there is too little room, the tabs begin right after the left end.
  tabs_->SetAnchoredPosition({std::clamp(middle, from + half, std::max(to - half, from + half)) - middle, 0});
}

}  // namespace Quelt::Creator
