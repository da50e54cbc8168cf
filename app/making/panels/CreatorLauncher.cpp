/*
 * Builds and runs a card that lists tools beside the button that opened it, one row for each tool.
 * Make creates it hidden; Show keeps the button, the side and the function that gives the tools,
 * then fills and places the card. While the canvas is on, OnFrame repeats Fill and Place every
 * quarter of a second, and Fill builds new rows only when the text in said_ no longer matches the
 * tools. Two switches hold the state: the canvas says whether the card is still seen, the focus
 * holder whether it is open. They differ while it fades out.
 */
#include "app/making/panels/CreatorLauncher.h"

#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltWorkLetters.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/widgets/QueltDialogFrame.h"
#include "app/room/QueltSharedHud.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltMotion;

namespace {
constexpr int LauncherOrder = 2550;
constexpr float ColumnWidth = 240, ColumnGap = 14, CardMargin = 16, OneWidth = 400, TwoWidth = 784;
constexpr float TwoOnPhone = 1020;  // with their larger letters
constexpr float RowPad = 6;         // of a small row, whose ground shows under the pointer alone
constexpr double Every = 0.25;      // seconds

// Tools for makers stand below headings.
std::string_view HeadingOf(const RoomTool& tool) {
  switch (tool.group) {
    case RoomTool::Group::Activities: return "creator.tools.group.activities";
    case RoomTool::Group::People: return "creator.tools.group.people";
    case RoomTool::Group::Places: return "creator.tools.group.places";
    case RoomTool::Group::Content: return "creator.tools.group.content";
    // No heading. If no tool in the list has one, FillGroups takes the large rows.
    default: return {};
  }
}

// A tool without a number function counts as 0, for which AddRow shows no figure.
int CountOf(const RoomTool& tool) { return tool.number ? tool.number() : 0; }

// Over the bars from which such cards open.
bool IsOverBar(Vector2 pixel) {
  using Hud = UI::QueltSharedHud;
  if (!Hud::IsShown()) return false;
  return std::ranges::any_of(std::array{Hud::Bar::Top, Hud::Bar::Rail}, [&](Hud::Bar bar) {
    const Box& panel = Hud::Current->Panel(bar);
    return panel.node().shown() && panel.Contains(pixel, UI::QueltScreen::CameraFor(&panel));
  });
}

// Catches what is pressed beside the card, but leaves the bars their buttons.
class BesideBars final : public Component, public HitFilter {
 public:
  // Off the bars the press stays with the clear sheet, whose button hides the card. Over a bar it
  // goes on to what lies there, and OnFrame decides whether the card closes.
  bool LetsThrough(Vector2 pixel, const View*) const override { return !IsOverBar(pixel); }
};

}  // namespace

// Tells its launcher what the pointer rests on.
class CreatorLauncherRow final : public Component, public EnterHandler, public ExitHandler {
 public:
  Ref<CreatorLauncher> launcher;
  std::string lineKey;
  void OnPointerEnter(PointerEvent&) override { launcher->Say(lineKey); }
  void OnPointerExit(PointerEvent&) override { launcher->Say(""); }
};

CreatorLauncher& CreatorLauncher::Make(std::string name, std::string_view titleKey) {
  auto& launcher = CreatorUI::Canvas(std::move(name), LauncherOrder).node().Add<CreatorLauncher>();
  launcher.Build(titleKey);
  return launcher;
}

void CreatorLauncher::Build(std::string_view titleKey) {
  group_ = node().Add<Group>();
  node().Add<UI::QueltWorkLetters>();
  // Off until Show. Hide also reads this switch, to tell an open card from one that is already
  // going.
  node().Add<UI::QueltHoldsFocus>([&](UI::QueltHoldsFocus& focus) {
    focus.SetEnabled(false);
    focus.escape = {this, &CreatorLauncher::Hide};
  });
  // On a phone the card lies over the bars, whose ends would look out at its sides.
  Image& outside =
      DeviceManager::IsMobile()
          ? UI::QueltDialogFrame::Veil(node(), "Outside")
          : Factory::Rect(node(), "Outside").node().Add<Image>([](Image& clear) { clear.SetColor({0, 0, 0, 0}); });
  if (!DeviceManager::IsMobile()) outside.node().Add<BesideBars>();
  Factory::Stretch(outside.box());
  outside.node()
      .Add<::Button>([](::Button& button) { button.tinted = button.forKeys = false; })
      .clicked.Listen(this, &CreatorLauncher::Hide);

  Box& card = CreatorUI::Card(node(), "Card", ColorRole::Surface, 16, 18, 10);
  // The anchor is the middle of the screen and the pivot the card's top left corner, so Place
  // gives that corner as an offset from the middle.
  card.SetAnchors({0.5f, 0.5f}).SetPivot({0, 1});
  card.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  card_ = card;
  Box& head = CreatorUI::Row(card, "ToolsHead", 8);
  Factory::Size(CreatorUI::Label(head, titleKey, TextRole::Subheading), -1, 28, 1);
  CreatorUI::IconButton(head, "CloseTools", "close", "common.close", {this, &CreatorLauncher::Hide},
                        DeviceManager::IsMobile() ? ControlSize::Medium : ControlSize::Small, ButtonVariant::Ghost);
  if (DeviceManager::IsMobile()) {  // larger letters there, and it scrolls
    UI::QueltPhoneSize::On(*node().Get<Canvas>(), {TwoOnPhone, 0});
    list_ = CreatorUI::Scroll(card, "Tools").content;
    list_->node().Get<ColumnLayout>()->SetSpacing(6);
  } else {
    list_ = CreatorUI::Column(card, "Tools", 6);
  }
  Box& foot = CreatorUI::Row(card, "Foot", 8, 36);
  Label& about = CreatorUI::Words(foot, "", TextRole::Caption, ColorRole::TextSecondary);
  about.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(about, -1, 24, 1);
  about_ = about;
  foot_ = foot;
  node().Get<Canvas>()->SetEnabled(false);
}

// Still true while the card fades out, since the canvas goes off only when the fade ends.
bool CreatorLauncher::IsShown() const { return node().Get<Canvas>()->enabled(); }

void CreatorLauncher::Show(Box& from, Side side, Items items) {
  anchor_ = from;
  side_ = side;
  items_ = std::move(items);
  // With nothing remembered, Fill builds the rows anew even for the same tools, so that they can
  // arrive one after another.
  said_->clear();
  arriving_ = true;
  Fill();
  node().Get<Canvas>()->SetEnabled(true);
  node().Get<UI::QueltHoldsFocus>()->SetEnabled(true);
  QueltPointerMode::Hold(this);
  Place();
  // A fade that Hide began may still run; left alone, it would switch off the canvas that was just
  // switched on.
  Tween::StopAll(*group_);
  group_->SetAlpha(1);
  CreatorUI::Arrive(&node());
}

void CreatorLauncher::Hide() {
  // Asked again while it goes, it would begin to go anew, and never be gone.
  if (!IsShown() || !node().Get<UI::QueltHoldsFocus>()->enabled()) return;
  node().Get<UI::QueltHoldsFocus>()->SetEnabled(false);
  QueltPointerMode::Drop(this);
  Canvas* canvas = node().Get<Canvas>();
  // Without motion there is no fade to wait for, so the canvas goes off at once.
  if (QueltMotion::Reduced()) return canvas->SetEnabled(false);
  Tween::StopAll(*group_);
  Tween::FadeTo(*group_, 0, QueltMotion::Fast()).SetEase(Ease::InCubic).InRealTime().OnDone({canvas, [canvas] {
                                                                                               canvas->SetEnabled(
                                                                                                   false);
                                                                                             }});
}

// Closes only a card that is clearly open. One that has faded to half or less opens again, and
// Show takes its alpha back to 1.
void CreatorLauncher::Toggle(Box& from, Side side, Items items) {
  if (QueltPointerMode::IsHeld() && IsShown() && group_->alpha() > 0.5f)
    Hide();
  else
    Show(from, side, std::move(items));
}

void CreatorLauncher::OnFrame() {
  if (!IsShown()) return;
  // Its button may go away with the panel it stands in; the card has no place without it.
  if (!anchor_ || !anchor_->node().shown()) return Hide();
  using UI::QueltScreen;
  // The clear sheet lets presses on a bar through, so they are noticed here. The card's own button
  // is left out: closed here, the card would be opened again by a button that calls Toggle.
  if (QueltScreen::PointerPressedThisFrame() && IsOverBar(QueltScreen::PointerPosition()) &&
      !QueltScreen::PointerOver(anchor_.Get()) && !QueltScreen::PointerOver(card_.Get()))
    return Hide();
  if (Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + Every;
  Fill();
  Place();
}

// When the component goes off without Hide, the pointer must not stay held for it.
void CreatorLauncher::OnDisable() { QueltPointerMode::Drop(this); }

// ---- what it lists

void CreatorLauncher::Fill() {
  const RoomTools::List tools = *items_ ? (*items_)() : RoomTools::List();
  // One text stands for all that should bring new rows: the language, then id, label, lit and
  // count of each tool. A lit tool "a" with label "b" and count 3 adds "|a/b/1/3". Anything else
  // that should refresh the rows has to be added here.
  std::string said = QueltLoc::Language();
  for (const KeptTool& tool : tools)
    said +=
        "|" + tool->id + "/" + tool->label + "/" + std::to_string(tool->IsLit()) + "/" + std::to_string(CountOf(*tool));
  // While the list is in use, its rows stay. As said_ isn't updated then, the next look tries
  // again.
  if (*said_ == said || CreatorUI::InUse(*list_)) return;
  *said_ = said;
  CreatorUI::Clear(*list_);
  FillGroups(tools);
  // The row that the pointer rested on is gone, so its sentence goes too.
  Say("");
  Layout::Rebuild(*card_);
  arriving_ = false;
}

// Groups stand beside one another, with small rows: a sentence at the foot says what each does. On a phone, and where
// there are no groups, rows are larger and say it themselves; many of them stand in two columns.
void CreatorLauncher::FillGroups(const RoomTools::List& tools) {
  constexpr size_t Many = 8;
  const bool grouped = std::ranges::any_of(tools, [](const KeptTool& tool) { return !HeadingOf(*tool).empty(); });
  const bool small = grouped && !DeviceManager::IsMobile(), two = !small && tools.size() >= Many;
  foot_->node().SetActive(small);
  Box* groups = small ? &CreatorUI::Row(*list_, "Groups", ColumnGap, -1, Align::UpperLeft) : list_.Get();
  const float width = !two ? OneWidth : DeviceManager::IsMobile() ? TwoOnPhone : TwoWidth;
  Node* rows = nullptr;
  int columns = 0;
  for (size_t i = 0; i < tools.size(); ++i) {
    // A new block begins wherever the group differs from that of the tool before. Tools of one
    // group must therefore follow one another: A, A, B gives two blocks, but A, B, A gives three.
    if (i == 0 || tools[i]->group != tools[i - 1]->group) {
      const std::string group(HeadingOf(*tools[i]));
      Box& column = CreatorUI::Column(*groups, group.empty() ? "Group" : group, small ? 4 : 6);
      if (small) {
        Factory::Size(column, ColumnWidth);
        // The column reaches 6 to the left and each row keeps 6 free inside, so icons line up with
        // the column's edge while the ground under the pointer stands out beyond it. The title's
        // margin makes up for the same 6.
        column.node().Get<ColumnLayout>()->SetPadding({-RowPad, 0, 0, 0});
      }
      if (!group.empty()) {
        Label& title = CreatorUI::Overline(column, group);
        Factory::Size(title, -1, 24);
        if (small) title.SetMargins({.left = RowPad});
      }
      rows = &column.node();
      if (two) {
        const float bar = DeviceManager::IsMobile() ? 12 : 0;  // of the list that scrolls
        // Half of what is left after 36 at the card's sides, the gap of 8 and the scroll bar: (784
        // - 36 - 8) / 2 = 370, or on a phone (1020 - 36 - 8 - 12) / 2 = 482.
        Box& grid = CreatorUI::Grid(column, "Rows", {(width - 36 - 8 - bar) / 2, 56}, 8);
        grid.node().Get<GridLayout>()->SetColumns(2).SetSpacing({8, 6});
        rows = &grid.node();
      }
      ++columns;
    }
    AddRow(*rows, tools[i], small);
  }
  const auto count = static_cast<float>(std::max(columns, 1));
  // Three groups of small rows give 3 * 240 + 2 * 14 + 36 = 784. The height of 0 doesn't last: the
  // fitter sets it from the contents.
  card_->SetSize(0, small ? count * ColumnWidth + (count - 1) * ColumnGap + 36 : width);
  // Only the first filling after Show is animated; a later refresh would otherwise make the rows
  // move each time a count changes.
  if (!arriving_) return;
  for (Node* child : groups->node().children()) UI::QueltStagger::Play(child, 8, 0.02f);
}

void CreatorLauncher::AddRow(Node& parent, const KeptTool& tool, bool small) {
  Box& row =
      CreatorUI::Card(parent, "Tool_" + tool->id, small ? ColorRole::Surface : ColorRole::SurfaceSunken, 12, 8, 0);
  Factory::Row(row, 10, small ? Padding{RowPad, 8, 4, 4} : Padding{8, 12, 8, 8});
  Factory::Size(row, -1, small ? 44 : 56, 1);
  Image& plate = Factory::Panel(row, "IconPlate", ColorRole::SurfaceRaised, 10);
  const float side = small ? 34 : 40;
  Factory::Size(plate, side, side);
  Image& icon = CreatorUI::Icon(plate, tool->icon, small ? 20 : 22, ColorRole::TextSecondary);
  icon.box().SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({});

  Box& words = CreatorUI::Column(row, "Words", 1);
  auto line = [&](std::string_view key, TextRole role, ColorRole colour) {
    CreatorUI::Label(words, key, role, colour).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  };
  line(tool->label, TextRole::BodyStrong, ColorRole::TextPrimary);
  if (!small && !tool->tip.empty()) line(tool->tip, TextRole::Caption, ColorRole::TextSecondary);
  if (small) {
    // Small rows have no room for the tip, so they hand its key to Say while the pointer is on
    // them.
    row.node().Add<CreatorLauncherRow>([&](CreatorLauncherRow& made) {
      made.launcher = this;
      made.lineKey = tool->tip;
    });
  }
  if (int count = CountOf(*tool); small && count > 0) {
    Factory::Size(words, -1, -1, 0).SetMinWidth(0);  // the figure stands right behind it
    CreatorUI::Words(row, std::to_string(count), TextRole::Caption, ColorRole::TextSecondary).SetWrap(false);
    CreatorUI::Spring(row);
  }
  const bool open = tool->IsLit();
  // The card made above must have a child of this name: it is used without a check.
  row.node().Child("Edge")->SetActive(!small);
  if (open) ShowChosen(row);

  Image& face = *row.node().Get<Image>();
  UI::QueltCardFeel::On(row, &face, nullptr).brighten = small ? 0.09f : 0.05f;
  row.node()
      .Add<::Button>([&](::Button& button) {
        button.target = face;
        button.tinted = false;
      })
      .clicked.Listen(Action<>(this, [this, tool] {
        // The card gives up focus and pointer before the tool starts, so that what the tool opens
        // can take them. The tool is captured as a copy, since the list it came from is gone by
        // then.
        Hide();
        RoomTools::Press(tool);
      }));
}

// An empty key, as when the pointer leaves a row, brings back the general sentence.
void CreatorLauncher::Say(std::string_view lineKey) {
  const std::string words = QueltLoc::Get(lineKey.empty() ? "creator.tools.say" : lineKey);
  if (about_->text() != words) about_->SetText(words);
}

// Beside its button, but always on the screen.
void CreatorLauncher::Place() {
  if (!anchor_) return;
  Node* bar = anchor_->node().parent();
  // To the right, the card keeps clear of the whole bar that holds the button, not just of the
  // button. Without a parent box, the button itself serves.
  Box* beside = side_ == Side::Right && bar && bar->Get<Box>() ? bar->Get<Box>() : anchor_.Get();
  const Vector3 corner = beside->Corners()[side_ == Side::Right ? 2 : 0];
  Canvas* under = Canvas::Of(anchor_->node());
  const View* view = under ? under->view() : nullptr;
  // A canvas with a view has its corners in the world, so they are projected; without one they
  // already count as pixels.
  const Vector3 pixel = view ? view->ToScreen(corner) : corner;
  Box& screen = *node().Get<Box>();
  auto at = screen.PointAt({pixel.x, pixel.y}, nullptr);
  if (!at) return;
  Layout::Rebuild(*card_);
  const Rect room = screen.rect();
  if (auto* view = list_->node().Above<ScrollView>()) {
    const Box& shown = *view->node().Get<Box>();
    const float around = card_->height() - shown.height();
    // The list gets the height it wants, up to what the screen leaves. In a room 1000 high with
    // 100 for the rest of the card, that is 1000 - 32 - 100 = 868; beyond it, the list scrolls.
    Factory::Size(*view, -1, std::min(Layout::Preferred(*list_, 1), room.height - 2 * CardMargin - around), 1);
    Layout::Rebuild(*card_);
  }
  const bool right = side_ == Side::Right;
  // Shrinks a card that is too tall, but never enlarges one: 1200 in a room of 1000 gives 968 /
  // 1200, about 0.81. The height must be up to date here, hence the rebuilds before.
  const float scale = std::min((room.height - 2 * CardMargin) / std::max(card_->height(), 1.0f), 1.0f);
  card_->node().SetLocalScale(One * scale);
  const float x =
      std::max(room.x + CardMargin, std::min(at->x + (right ? 14.0f : 0), room.right() - card_->width() - CardMargin));
  // The lowest place for the card's top edge at which its bottom still keeps its distance from the
  // screen's lower edge. With the room's bottom at -500 and a card 300 high, opened below its
  // button, that is -184.
  const float lowest = room.y + card_->height() * scale + (right ? 176 : CardMargin);
  // The upper margin is applied last, so it wins where both can't be kept, and the head with its
  // close button stays on the screen.
  const float y = std::min(std::max(lowest, at->y - (right ? 0.0f : 10)), room.top() - CardMargin);
  // On a tablet it has nearly the whole screen: there it stands in the middle.
  if (UI::QueltPhoneSize::IsTablet() && card_->width() * scale > 0.75f * room.width)
    return (void)card_->SetAnchoredPosition(Vector2{-card_->width(), card_->height()} * (scale / 2));
  card_->SetAnchoredPosition(Vector2{x, y} - room.center());
}

}  // namespace Quelt::Creator
