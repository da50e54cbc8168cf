#include "app/making/editing/EditBar.h"

#include "app/interface/kit/LineBetween.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/notices/RoomForWork.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/making/editing/EditActions.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/ObjectPanel.h"
#include "app/room/QueltSharedHud.h"
#include "app/room/RightPanels.h"
#include "app/room/RoomTool.h"
#include "base/Numbers.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Clock.h"

namespace Quelt::Editing {

using namespace UI;
using Factory = QueltUIFactory;

namespace {

constexpr double Every = 0.25;                              // seconds
constexpr float Line = 2, Share = 0.94f, Tightest = 0.62f;  // of the width that the bar takes, and how far it shrinks
constexpr float LeastChip = 60;                             // the width that words need on small screens

RoomTools::View Tools() { return RoomTools::Of(RoomTool::Group::View, RoomTool::Group::Exit); }
bool AnyChosen() { return QueltEditPresenter::Ensure().Session().SelectionCount() > 0; }

// While a tool works on the space, the bar folds away. Who has no keys still turns the view with it, and undoes.
bool IsOfUse(const RoomTool& tool) {
  return !RoomForWork::HasTool() || tool.group == RoomTool::Group::View || tool.id == "Undo" || tool.id == "Redo";
}

bool IsRare(const RoomTool& tool) {
  return tool.group == RoomTool::Group::View || tool.group == RoomTool::Group::Frame || tool.id == "AllAxis";
}

// On phones, panels stand beside the bar, not above it.
float TakenByPanel() {
  const bool taken = !RoomForWork::HasTool() && RightPanels::HaveAllHeight();
  return taken ? Creator::ObjectPanel::TakenOnPhones() : 0;
}

Label& WordsOf(Node& chip, Vector2 size) {
  Label& words = Factory::Text(chip, "Words", TextRole::Caption, "", "", Align::MiddleCenter);
  constexpr float Low = 80, SmallLetters = 12.5f;
  auto& themed = *words.node().Get<QueltThemedText>();
  themed.manageColor = false;  // the chip paints it
  if (size.y < Low) {
    themed.keepAuthoredSize = true;
    words.SetSize(SmallLetters);
  }
  words.box().SetAnchors({0.5f, 0}).SetAnchoredPosition({0, size.y / 8 + 10}).SetSize({size.x - 2, 28});
  words.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  words.pointerTarget = false;
  return words;
}

Label& BadgeOf(Node& chip, float size) {
  Image& disc = Factory::Panel(chip, "Badge", ColorRole::Warning, 0);
  disc.SetSprite(QueltSprites::Rounded(Numbers::RoundToInt(size / 2))).SetMode(Image::Mode::Sliced);
  disc.pointerTarget = false;
  disc.box().SetAnchors({1, 1}).SetPivot({1, 1}).SetAnchoredPosition({-4, -4}).SetSize({size, size});
  Label& count = Factory::Text(disc, "N", TextRole::Caption, "", "0", Align::MiddleCenter);
  count.node().Get<QueltThemedText>()->SetColor(ColorRole::TextOnAccent);
  count.SetWrap(false);
  count.pointerTarget = false;
  Factory::Stretch(count.box());
  disc.node().SetActive(false);
  return count;
}

// On small screens, long words have wider chips than short ones where all of them can be larger that way.
void FitLetters(const Node& bar, float chip) {
  constexpr float Smallest = 11, Around = 4;
  const float largest = QueltPhoneSize::IsPhone() ? 21 : 16;
  std::vector<std::pair<Label*, float>> all;  // with their widths, in letters as high as a unit
  float longest = 0;
  for (const Node* node : bar.children()) {
    const EditChip* one = node->active() ? node->Get<EditChip>() : nullptr;
    if (!one || !one->words) continue;
    all.emplace_back(one->words.Get(), one->words->Preferred().x / one->words->format().size);
    longest = std::max(longest, all.back().second);
  }
  const float least = longest * largest + Around <= chip ? chip : LeastChip;
  const auto width = [&](float words, float size) { return std::max(words * size + Around, least); };
  const auto spare = [&](float size) {  // for each of them
    float sum = 0;
    for (const auto& [label, words] : all) sum += chip - width(words, size);
    return sum / std::max(static_cast<float>(all.size()), 1.0f);
  };
  float size = largest;
  while (size > Smallest && spare(size) < 0) size -= 0.5f;
  const float more = std::max(spare(size), 0.0f);
  for (const auto& [label, words] : all) {
    const float wide = std::floor(width(words, size) + more);
    label->SetSize(size);
    label->box().SetSize(0, wide - 2);
    Factory::Size(*label->node().parent(), wide);
  }
}

// The rail at the left ends above the bar: with larger letters, it would reach under it.
void FitRail(float top) {
  constexpr float Air = 12;
  const QueltSharedHud* hud = QueltSharedHud::Current.Get();
  if (!hud) return;
  Box& rail = hud->Panel(QueltSharedHud::Bar::Rail);
  const float room = hud->node().Get<Box>()->height() + rail.anchoredPosition().y - top - Air;
  const float growth = std::min(QueltSharedHud::Growth(), room / std::max(rail.height(), 1.0f));
  if (rail.node().localScale().x != growth) rail.node().SetLocalScale(One * growth);
}

// Says what has begun, and leaves the space free.
class SaidForAMoment final : public Component {
 public:
  void OnEnable() override {
    constexpr float Seconds = 2;
    Group& group = node().Need<Group>();
    group.SetAlpha(1);
    group.SetBlocksHits(false);
    Tween::StopAll(group);
    Tween::FadeTo(group, 0, QueltMotion::Reduced() ? 0 : QueltMotion::Normal()).SetDelay(Seconds).InRealTime();
  }
};

}  // namespace

// ---- what stands on it

void EditBar::Refresh() {
  if (Instance) Instance->nextLook_ = 0;
}

Box* EditBar::Find(std::string_view name) {
  Node* chip = Instance ? Instance->plate_->node().Child(name) : nullptr;
  return chip ? chip->Get<Box>() : nullptr;
}

bool EditBar::Small() { return Instance && Instance->width_ < QueltUiScale::Narrow; }
bool EditBar::ForThings() { return !Instance || Instance->forThings_; }
bool EditBar::ForSpace() { return !Instance || !Instance->folds_ || !Instance->forThings_; }

void EditBar::TurnPage() {
  if (Instance) Instance->rare_ = !Instance->rare_;
  Refresh();
}

float EditBar::Top() {
  if (!Instance || !Instance->form_) return 142;
  return Instance->form_->bottom + Instance->form_->height * Instance->plate_->node().localScale().y;
}

// ---- its look

EditBar& EditBar::Build(Node& screen) {
  EditBar& bar = screen.Add<EditBar>();
  Image& plate = Factory::Panel(screen, "ToolsPanel", ColorRole::Surface, 16);
  plate.node().Get<QueltThemedImage>()->opacity = 0.96f;
  plate.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0});
  Factory::Size(Factory::Outline(plate, "Edge", ColorRole::Border, 16)).SetIgnored(true);
  plate.node().Need<ContentFitter>().SetWidth(ContentFitter::Preferred);
  ScreenPieces::Add(plate.box(), {.rank = ScreenRank::Bar});  // notices keep off it
  if (DeviceManager::IsMobile()) plate.node().Add<StaysForWork>();
  bar.plate_ = plate.box();

  Image& mode = Factory::Panel(screen, "EditModeChip", ColorRole::Surface, 10);
  mode.pointerTarget = false;
  mode.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetSize({100, 34});
  Factory::Row(mode, 0, {20, 20, 7, 7}, Align::MiddleCenter);
  mode.node().Need<ContentFitter>().SetWidth(ContentFitter::Preferred);
  Label& title = Factory::Text(mode, "EditMode", TextRole::Label, "edit.mode", "", Align::MiddleCenter);
  title.node().Get<QueltThemedText>()->SetColor(ColorRole::Accent);
  title.SetWrap(false);
  title.pointerTarget = false;
  ScreenPieces::Add(mode.box(), {.rank = ScreenRank::Bar});
  mode.node().Add<SaidForAMoment>();
  bar.mode_ = mode.box();
  bar.Show(false);
  return bar;
}

void EditBar::Show(bool shown) {
  plate_->node().SetActive(shown);
  mode_->node().SetActive(shown && !DeviceManager::IsMobile());
  forThings_ = AnyChosen();
  nextLook_ = 0;
  if (!shown) FitRail(0);
}

// Words for all tools, in low chips if need be, or for those that fit the moment. Otherwise icons alone.
EditBar::Form EditBar::Fitting() {
  constexpr Form Icons{22, 80, {56, 56}, 26, 6, 12, false}, Phone{14, 88, {66, 66}, 33, 5.5f, 11, false};
  folds_ = false;
  std::optional<Form> words = WithWords();
  if (!words) {
    folds_ = true;
    words = WithWords();
  }
  return words ? *words : DeviceManager::IsMobile() ? Phone : Icons;
}

std::optional<EditBar::Form> EditBar::WithWords() const {
  constexpr Form Full{22, 120, {96, 88}, 32, 8, 18, true}, Narrow{22, 120, {84, 88}, 32, 5, 14, true},
      Low{22, 80, {70, 64}, 25, 2, 10, true}, Phone{14, 90, {94, 76}, 32, 4, 11, true};
  const auto fits = [this](const Form& form) { return WidthOf(form) <= room_; };
  if (DeviceManager::IsMobile()) {
    if (fits(Phone)) return Phone;
    // Otherwise chips are as wide as there is room, if that is enough for their words.
    Form tight{14, 90, {0, 76}, 30, 2, 11, true};
    if (QueltPhoneSize::IsPhone()) tight.between = 1, tight.margin = 8;  // letters are larger there
    const float between = WidthOf(tight);
    tight.chip.x = 1;
    tight.chip.x = std::floor((room_ - between) / std::max(WidthOf(tight) - between, 1.0f));
    return folds_ && tight.chip.x >= LeastChip ? std::optional(tight) : std::nullopt;
  }
  for (const Form& form : {Full, Narrow}) {
    if (width_ >= QueltUiScale::Narrow && fits(form)) return form;
  }
  constexpr float Squeezed = 0.96f;  // letters stay easy to read
  return Squeezed * WidthOf(Low) <= room_ ? std::optional(Low) : std::nullopt;
}

// Both pages have the way to the other one, and what ends the work. Without a panel beside the bar, the second page has
// all tools.
bool EditBar::Holds(const RoomTool& tool) const {
  if (!tool.IsShown()) return false;
  if (!pages_ || tool.group >= RoomTool::Group::Toolbox) return true;
  return IsRare(tool) ? rare_ : !rare_ || beside_ == 0;
}

float EditBar::WidthOf(const Form& form) const {
  int chips = 0, lines = -1;
  std::optional<RoomTool::Group> group;
  for (const KeptTool& tool : Tools()) {
    if (!Holds(*tool)) continue;
    ++chips;
    if (std::exchange(group, tool->group) != tool->group) ++lines;
  }
  lines = std::max(lines, 0);
  return 2 * form.margin + static_cast<float>(chips) * (form.chip.x + form.between) +
         static_cast<float>(lines) * (Line + form.between) - form.between;
}

void EditBar::Shape() {
  while (plate_->node().children().size() > 1) DestroyNow(*plate_->node().children().back());  // but for the edge
  plate_->SetSize({plate_->width(), form_->height});
  Factory::Row(*plate_, form_->between, {form_->margin, form_->margin, 0, 0}, Align::MiddleCenter);
  std::optional<RoomTool::Group> group;
  for (const KeptTool& tool : Tools()) {
    if (std::exchange(group, tool->group) != tool->group) {
      Image& line = Factory::Divider(*plate_, "Rule" + std::to_string(static_cast<int>(tool->group)), true);
      Factory::Size(line, Line, form_->height * 0.4f, 0, 0);
      line.node().Get<LineBetween>()->countsGrounds = true;
    }
    AddChip(tool);
  }
}

void EditBar::AddChip(const KeptTool& tool) {
  const Vector2 size = form_->chip;
  Image& plate = Factory::Panel(*plate_, tool->id, ColorRole::None, 10);
  DestroyNow(*plate.node().Get<QueltThemedImage>());
  Factory::Size(plate, size.x, size.y);
  Image& icon = QueltIconSprites::Make(plate, "Icon", tool->icon, form_->icon, {1, 1, 1, 1});
  icon.pointerTarget = false;
  const float top = form_->words ? 1.0f : 0.5f;
  icon.box().SetAnchors({0.5f, top}).SetPivot({0.5f, top}).SetAnchoredPosition({0, form_->words ? -0.15f * size.y : 0});
  Label* words = form_->words ? &WordsOf(plate, size) : nullptr;
  Label* count = tool->badge ? &BadgeOf(plate, QueltPhoneSize::IsPhone() ? 28 : size.y > 80 ? 24 : 20) : nullptr;
  plate.node().Add<EditChip>([&](EditChip& chip) {
    chip.look = tool->look;
    chip.opens = bool(tool->lit);
    chip.plate = plate;
    chip.icon = icon;
    if (words) chip.words = *words;
    if (count) chip.count = *count;
    chip.clicked.Listen(Action<>(&chip, [tool] { EditActions::Run(tool->id, [&tool] { RoomTools::Press(tool); }); }));
  });
}

// ---- what it shows now

// Whoever presses "Undo" or "Delete" twice means the same button, though the first press has changed what is chosen.
bool EditBar::IsPointedAt() const {
  return DeviceManager::IsDesktop() && plate_->Contains(Mouse::Pointer(), Canvas::Of(node())->view());
}

// Says how far its middle is from that of the window.
float EditBar::FindRoom() {
  constexpr float Air = 12;
  const bool isPhone = QueltPhoneSize::IsPhone();
  pages_ = forThings_ && (beside_ > 0 || !isPhone);
  rare_ = rare_ && (pages_ || !isPhone);
  room_ = width_ * Share;
  if (beside_ == 0) return 0;
  const float left = QueltSharedHud::Corner(0).x, right = beside_ + Air;
  room_ = width_ - left - right;
  return (left - right) / 2;
}

void EditBar::OnLateFrame() {
  if (!plate_->node().active()) return;
  mode_->SetOffstage(RoomForWork::HasTool());
  const float width = node().Get<Box>()->width(), beside = TakenByPanel();
  if (Clock::RealTime() < nextLook_ && width == width_ && beside == beside_ && version_ == RoomTools::Version()) return;
  nextLook_ = Clock::RealTime() + Every;
  width_ = width;
  beside_ = beside;
  if (!IsPointedAt()) forThings_ = AnyChosen();
  const float middle = FindRoom();
  if (const Form form = Fitting(); form_ != form || version_ != RoomTools::Version()) {
    version_ = RoomTools::Version();
    form_ = form;
    Shape();
  }
  plate_->SetAnchoredPosition({middle, form_->bottom});
  const float scale = std::clamp(room_ / std::max(WidthOf(*form_), 1.0f), Tightest, 1.0f);
  plate_->node().SetLocalScale(One * scale);
  mode_->SetAnchoredPosition({0, Top() + 8});
  FitRail(Top());
  Look();
}

// The bar grows to both sides: where all tools show, "More" stands in their middle, under the pointer that pressed it.
void EditBar::KeepMoreInPlace() {
  const bool showsAll = rare_ && beside_ == 0;
  const std::string next = showsAll ? "Rule" + std::to_string(static_cast<int>(RoomTool::Group::Things)) : "MoreModels";
  Node* more = plate_->node().Child("MoreTools");
  const Node* after = plate_->node().Child(next);
  if (!more || !after || more->index() + 1 == after->index()) return;
  more->SetIndex(after->index() - (more->index() < after->index() ? 1 : 0));
}

void EditBar::Look() {
  KeepMoreInPlace();
  Node* line = nullptr;
  bool any = false;
  for (const KeptTool& tool : Tools()) {
    Node& node = *plate_->node().Child(tool->id);
    Node* before = plate_->node().children()[node.index() - 1];
    if (!before->Get<EditChip>()) {
      line = before;
      line->SetActive(false);
    }
    const bool shown = Holds(*tool) && IsOfUse(*tool);
    node.SetActive(shown);
    if (!shown) continue;
    if (line) std::exchange(line, nullptr)->SetActive(any);
    any = true;
    EditChip& chip = *node.Get<EditChip>();
    const RoomTool::Face face = tool->face ? tool->face() : RoomTool::Face{tool->icon, tool->label};
    chip.Say(face.icon, face.label);
    // Buttons without words have their name in the tooltip, before the explanation.
    auto& tip = node.Need<QueltTooltipTarget>();
    if (const std::string key = form_->words ? face.label + ".hint" : face.label; tip.key != key) tip.SetKey(key);
    chip.SetOn(tool->IsLit());
    if (const bool usable = tool->IsUsable(); chip.interactable() != usable) chip.SetInteractable(usable);
    chip.Repaint();  // also where its state changed while it was hidden
    if (tool->badge) chip.ShowCount(tool->badge());
  }
  if (DeviceManager::IsMobile()) FitLetters(plate_->node(), form_->chip.x);
}

}  // namespace Quelt::Editing
