#include "app/room/QueltSharedHud.h"

#include <ranges>

#include "app/backend/session/SceneData.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/notices/FaintFrame.h"
#include "app/interface/notices/OverRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/widgets/BarWord.h"
#include "app/interface/widgets/QueltCounts.h"
#include "app/network/Multiplayer.h"
#include "app/room/RightPanels.h"
#include "base/Text.h"
#include "engine/input/Fingers.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

namespace {
constexpr double Every = 0.25;  // seconds
PerRun<bool> besidePanel;       // which has the place of the top bar

// It is on, or has news.
bool IsUrgent(const RoomTool& tool) { return tool.IsLit() || (tool.badge && tool.badge() > 0); }

RoomTools::View ToolsOf(QueltSharedHud::Bar bar) {
  return RoomTools::Of(bar == QueltSharedHud::Bar::Top ? RoomTool::Group::Top : RoomTool::Group::Rail);
}

}  // namespace

void QueltSharedHud::Refresh() {
  if (Current) Current->nextLook_ = 0;
}

Node* QueltSharedHud::Find(Bar bar, std::string_view name) {
  return Current ? Current->Panel(bar).node().Child(name) : nullptr;
}

bool QueltSharedHud::IsFolded(const KeptTool& tool) {
  return Current && std::ranges::find(Current->folded_, tool) != Current->folded_.end();
}

bool QueltSharedHud::RailRests() { return Current && Current->railRests_; }

float QueltSharedHud::Growth() { return QueltUiScale::PhoneBars(); }
float QueltSharedHud::RailWidth() { return QueltPhoneSize::IsTablet() ? 64 : QueltPhoneSize::IsPhone() ? 76 : 68; }

float QueltSharedHud::PanelGrowth(float width) {
  constexpr float OnPhones = 464, OnTablets = 418;
  return Growth() > 1 ? (QueltPhoneSize::IsPhone() ? OnPhones : OnTablets) / width : 1;
}

Vector2 QueltSharedHud::Corner(float top) {
  constexpr float Fingers = 41;
  return {QueltPhoneSize::IsPhone() ? Side + Fingers : Side, -(Growth() > 1 && top == Top ? 8 : top)};
}

namespace {
// Some phones unfold into a tablet.
class InCorner final : public Component {
 public:
  float top = 0;
  void OnEnable() override {
    node().parent()->Need<Box>().resized.Listen(this, &InCorner::Stand);
    Stand();
  }

 private:
  void Stand() {
    Box& box = *node().Get<Box>();
    const Vector2 corner = QueltSharedHud::Corner(top);
    box.SetAnchoredPosition({box.pivot().x > 0.5f ? -corner.x : corner.x, corner.y});
  }
};
}  // namespace

Vector2 QueltSharedHud::BesideRail(float top) {
  constexpr float Gap = 6;
  return Corner(top) + Vector2{(RailWidth() + Gap) * Growth(), 0};
}

void QueltSharedHud::PutInCorner(Box& box, float top) {
  box.node().Add<InCorner>([&](InCorner& made) { made.top = top; });
}

Box& QueltSharedHud::BuildBar(std::string name, Bar bar) {
  Image& panel = Factory::Panel(node(), std::move(name), ColorRole::Background, 16);
  Box& box = panel.box();
  OverRoom::Add(box, OverRoom::Bar);
  const float right = bar == Bar::Top;
  box.SetAnchors({right, 1}).SetPivot({right, 1}).SetSize({bar == Bar::Rail ? RailWidth() : Height, Height});
  PutInCorner(box, bar == Bar::Top ? Top : 100);
  box.node().SetLocalScale(One * Growth());
  if (bar == Bar::Top) {
    Factory::Row(box, 6, {8, 8, 6, 6});
    box.node().Need<ContentFitter>().SetWidth(ContentFitter::Preferred);
  } else {
    const float side = QueltPhoneSize::IsPhone() ? 3 : 6;  // there, words are as wide as the bar
    Factory::Column(box, 6, {side, side, 6, 6}, Align::UpperCenter);
    box.node().Need<ContentFitter>().SetHeight(ContentFitter::Preferred);
  }
  return box;
}

QueltSharedHud& QueltSharedHud::Build(Node& screen) {
  QueltSharedHud& hud = screen.Add<QueltSharedHud>();
  hud.top_ = hud.BuildBar("TopBar", Bar::Top);
  hud.rail_ = hud.BuildBar("ToolRail", Bar::Rail);
  constexpr char32_t MenuGlyph = 0xE5D2;
  QueltButton& unfold = Factory::IconButton(*hud.rail_, "Unfold", MenuGlyph, "hud.unfold.tip");
  BarWord::AddToRail(unfold, "hud.unfold");
  unfold.clicked.Listen(&hud, [&hud] { hud.unfolded_ = true; });
  unfold.node().SetActive(false);
  screen.Need<Box>().resized.Listen(&hud, [&hud] { hud.rail_->SetSize(0, RailWidth()); });  // a phone may unfold
  return hud;
}

void QueltSharedHud::Show(bool shown) {
  shown_ = shown;
  ShowBars();
}

// One without buttons would be an empty plate. Who wears a headset has all of them on the wrist.
void QueltSharedHud::ShowBars() {
  for (Box* bar : {top_.Get(), rail_.Get()}) {
    const bool used = std::ranges::any_of(
        bar->node().children(), [](const Node* child) { return child->active() && child->Get<QueltButton>(); });
    const bool covered = *besidePanel && bar == top_.Get();
    bar->node().SetActive(shown_ && used && !covered && !DeviceManager::IsHeadset());
  }
}

void QueltSharedHud::OnLateFrame() {
  const bool panel = RightPanels::HaveAllHeight() && !(*FaintFrame::IsPointedOut)();
  if (std::exchange(*besidePanel, panel) != panel) ShowBars();
  RestRail();
  const bool anew = version_ != RoomTools::Version();
  if (Clock::RealTime() < nextLook_ && !anew) return;
  nextLook_ = Clock::RealTime() + Every;
  version_ = RoomTools::Version();
  FoldRail();
  for (const Bar bar : {Bar::Top, Bar::Rail}) ShowTools(bar, anew);
  ShowBars();
}

// While the rail makes way for a thing, it has a button of its own instead, which holds until the next press into the
// space.
void QueltSharedHud::RestRail() {
  const auto isInSpace = [](const Finger& finger) {
    return finger.began && !Editing::EditPointerOverUi::Chrome(finger.position);
  };
  const bool makesWay = (*MakesWay)() && !(*FaintFrame::IsPointedOut)();
  unfolded_ = unfolded_ && makesWay && std::ranges::none_of(Fingers::All(), isInSpace);
  const bool folds = makesWay && !unfolded_;
  Node& unfold = *rail_->node().Child("Unfold");
  if (unfold.active() != folds) unfold.SetActive(folds);
  if (std::exchange(railRests_, folds) != folds) nextLook_ = 0;
}

// Who only plays sees the room, not toolbars: the card "More" has the names of what isn't needed right now. While
// somebody edits, the card "Lead" has what is for others, but for the way to let them in. A tour may point at any of
// it. On phones the rail then ends above the stick for walking, which has the same place in every room: what tells of
// something new stays, and what only makers use goes first. While one plays, a hand, the chat and the notebook have
// room there, and what comes for a while takes the place of the notebook.
void QueltSharedHud::FoldRail() {
  constexpr float AboveStick = 9;
  constexpr int MostInPlay = 3;  // on phones
  const bool isPhone = QueltPhoneSize::IsPhone();
  const float button = isPhone ? 52 : 58, own = isPhone ? 129 : 141;  // the last: what the rail has by itself
  const bool plays = !(*FaintFrame::IsPointedOut)();
  folded_.clear();
  if (plays) {
    std::ranges::copy_if(
        RoomTools::Of(EditMode::IsOn() ? RoomTool::Group::Top : RoomTool::Group::Rail, RoomTool::Group::Top),
        std::back_inserter(folded_), [](const KeptTool& tool) {
          const bool stays = tool->inPlay || (tool->inEditing && EditMode::IsOn());
          return !stays && !IsUrgent(*tool);
        });
  }
  if (EditMode::IsOn() || !DeviceManager::IsMobile()) return;
  const Vector2 screen = rail_->node().parent()->Get<Box>()->size();
  const float room = screen.y - QueltPhoneSize::UnderThumbs(screen).y - AboveStick + rail_->anchoredPosition().y;
  auto most = plays ? MostInPlay : static_cast<int>(std::max(room / Growth() - own, 0.0f) / button);
  RoomTools::List shown;
  std::ranges::copy_if(ToolsOf(Bar::Rail), std::back_inserter(shown),
                       [](const auto& tool) { return tool->IsShown() && !IsFolded(tool); });
  most -= static_cast<int>(shown.size());
  const auto isForMakers = [](const KeptTool& tool) { return tool->wrist.row == RoomTool::OnWrist::Row::None; };
  std::ranges::stable_partition(shown, std::not_fn(isForMakers));
  for (const KeptTool& tool : std::views::reverse(shown)) {
    if (most >= 0) break;
    if (tool->badge || (plays && tool == shown.back())) continue;
    folded_.push_back(tool);
    ++most;
  }
}

// From the last to the first: one that is shown later comes before those that follow it. The microphone has the corner,
// in which it stays by itself while the others make way for who talks with the person here.
void QueltSharedHud::ShowTools(Bar bar, bool anew) {
  Node& panel = Panel(bar);
  Node* next = bar == Bar::Top ? panel.Child("MicMute") : nullptr;
  for (const KeptTool& tool : std::views::reverse(ToolsOf(bar))) {
    if (Node* old = anew ? panel.Child(tool->id) : nullptr) DestroyNow(*old);
    Node* node = ShowTool(panel, tool, next);
    if (!node) continue;
    if (tool->order >= 0) {
      next = node;
      continue;
    }
    int place = 0;  // among those that come before what the bar has by itself
    for (const KeptTool& other : ToolsOf(bar)) {
      if (other == tool) break;
      place += panel.Child(other->id) != nullptr;
    }
    if (node->index() != place) node->SetIndex(place);
  }
}

Node* QueltSharedHud::ShowTool(Node& panel, const KeptTool& tool, const Node* next) {
  const bool rests = railRests_ && &panel == &rail_->node() && !IsUrgent(*tool),
             shown = tool->IsShown() && !IsFolded(tool) && !rests;
  Node* node = panel.Child(tool->id);
  if (!node && !shown) return nullptr;
  if (!node) {
    QueltButton& made = Factory::IconButton(panel, tool->id, 0xE5CD, tool->tip.empty() ? tool->label : tool->tip);
    made.ShowPicture(tool->icon);
    made.opens = bool(tool->lit);
    made.clicked.Listen(Action<>([tool] { RoomTools::Press(tool); }));
    const std::string& word = tool->wrist.label.empty() ? tool->label : tool->wrist.label;
    if (&panel == &rail_->node())
      BarWord::AddToRail(made, word);
    else
      BarWord::AddToTop(made, word);
    node = &made.node();
    if (next) node->SetIndex(next->index());
  }
  node->SetActive(shown);
  auto& button = *node->Get<QueltButton>();
  if (const bool lit = tool->IsLit(); button.selected() != lit) button.SetSelected(lit);
  if (tool->number || tool->badge)
    QueltCounts::Show(button, tool->number ? tool->number() : 0, tool->badge ? tool->badge() : 0);
  return node;
}

// ---- alone

bool QueltSoloBadge::Alone() {
  SceneData* chosen = SceneData::instance.Get();
  JoinedRoom* room = Multiplayer::Client().room();
  return chosen && !(room && room->players.size() > 1) && Text::ContainsIgnoringCase(chosen->modeName, "train");
}

QueltSoloBadge& QueltSoloBadge::Build(Node& parent) {
  Image& chip = Factory::Panel(parent, "Alone", ColorRole::AccentSoft, 12);
  Factory::Row(chip, 4, {10, 10, 3, 3}, Align::MiddleCenter);
  Label& words = Factory::Text(chip, "Words", TextRole::Caption, "hud.alone", "", Align::MiddleCenter);
  words.SetWrap(false);
  words.node().Get<QueltThemedText>()->SetColor(ColorRole::Accent);
  chip.node().SetActive(false);
  QueltSoloBadge& badge = parent.Add<QueltSoloBadge>();
  badge.chip_ = chip.node();
  return badge;
}

void QueltSoloBadge::OnLateFrame() {
  if (const bool alone = Alone(); chip_->active() != alone) chip_->SetActive(alone);
}

}  // namespace Quelt::UI
