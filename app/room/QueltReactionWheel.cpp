/*
 * Builds a wheel of round reaction buttons about a closing button and places it beside the person
 * who plays. Build creates the parts without their final places; OnLateFrame notices that the
 * number of spokes differs from counted_ and calls Lay, then fits the scale to the screen and asks
 * BesideOneself, while aside_ is empty, how far to shift. Clicks go through InteractionElement or
 * Closer to the InteractionsManager that ManagerOf finds, so the wheel itself plays nothing.
 * QueltReactionSpoke handles the hovering of a reaction.
 */
#include "app/room/QueltReactionWheel.h"

#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/people/players/OwnBack.h"
#include "base/Rects.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/render/Camera.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

constexpr size_t Offered = 4;
constexpr char32_t CloseGlyph = 0xE5CD;

// May be null, when there is neither a manager above nor one's own, so callers check it.
InteractionsManager* ManagerOf(const Component& part) {
  auto* above = part.node().Above<InteractionsManager>();
  return above ? above : InteractionsManager::Mine();
}

struct Closer final : Component {
  void Close() {
    if (InteractionsManager* manager = ManagerOf(*this)) manager->CloseWheel();
  }
};

QueltButton& AddRound(Node& wheel, std::string name, float size) {
  Box& box = Factory::Rect(wheel, std::move(name));
  Image& disc = box.node().Add<Image>();
  disc.SetSprite(QueltSprites::Circle(Numbers::RoundToInt(size)));
  return box.node().Add<QueltButton>([&](QueltButton& button) {
    button.target = disc;
    button.background = disc;
    button.variant = ButtonVariant::Secondary;
    button.hoverScale = 0;
  });
}

void AddReaction(Node& wheel, const InteractionAnimation& reaction, float size) {
  QueltButton& button = AddRound(wheel, reaction.animName, size);
  Node& node = button.node();
  constexpr int Beyond = 7;
  // The ring reaches 7 beyond the button and its line is 5 wide, which leaves a gap of 2 between
  // them.
  Image& line = Factory::Outline(node, "Ring", ColorRole::Accent, size / 2 + Beyond, Beyond - 2);
  Factory::Stretch(line.box(), -Beyond);
  Node& ring = line.node();

  Image& picture = QueltIconSprites::Make(node, "Picture", reaction.animImage, size * 0.4f, {1, 1, 1, 1});
  picture.pointerTarget = false;
  picture.box().SetAnchoredPosition({0, size * 0.1f});
  button.iconImage = picture;
  std::string key = "reaction." + std::to_string(reaction.animID);
  // For a reaction with the ID 3 the key is reaction.3; without a text for it, animName is shown
  // as it is.
  bool known = QueltLoc::Exists(key);
  Label& name = Factory::Text(node, "Name", TextRole::BodyStrong, known ? key : "", known ? "" : reaction.animName,
                              Align::MiddleCenter);
  name.pointerTarget = false;
  name.box().SetAnchoredPosition({0, size * -0.24f}).SetSize({size * 0.8f, 34});
  name.SetWrap(false);
  if (!DeviceManager::IsMobile()) node.Need<QueltTooltipTarget>().key = "reaction.play.tip";
  node.Add<QueltReactionSpoke>([&](QueltReactionSpoke& spoke) { spoke.ring = ring; });
  InteractionElement& element = node.Add<InteractionElement>();
  element.animID = reaction.animID;
  button.clicked.Listen(&element, &InteractionElement::onClick);
  button.Restyle();
}

}  // namespace

// ---- the wheel

QueltReactionWheel& QueltReactionWheel::Build(Node& parent, const std::vector<InteractionAnimation>& reactions) {
  Node& root = parent.AddHiddenChild("Reactions");
  root.Add<Box>();
  root.Add<QueltPaper>().window = true;  // it lies on the person one plays
  if (!DeviceManager::IsHeadset()) {     // its veil lies over the sticks and the cards, too
    Canvas& canvas = root.Add<Canvas>();
    canvas.SetOrder(ScreenPlaces::Order + 1);
    canvas.SetOwnOrder(true);
    root.Add<PointerTester>();
  }
  QueltReactionWheel& wheel = root.Add<QueltReactionWheel>();
  if (QueltPhoneSize::IsPhone()) wheel.radius = 230;  // wider, it would be shrunk, and its words with it
  // From the outer edge of one button to that of the opposite one: a radius of 230 and buttons of
  // 100 give 560.
  const float size = 2 * wheel.radius + wheel.spoke;
  root.Need<Box>().SetSize({size, size});
  // A click beside it closes it. The room stays as bright as it was: one wants to see oneself do it.
  constexpr float Everywhere = 2000;
  // Added before the buttons, so it lies behind them and takes just the clicks that miss them.
  Image& backdrop = Factory::Panel(root, "Backdrop", ColorRole::Overlay, 0);
  backdrop.node().Get<QueltThemedImage>()->opacity = 0;
  Factory::Stretch(backdrop.box(), -Everywhere);
  backdrop.node()
      .Add<::Button>([](::Button& made) { made.tinted = false; })
      .clicked.Listen(&backdrop.node().Add<Closer>(), &Closer::Close);
  for (size_t i = 0; i < std::min(Offered, reactions.size()); ++i) AddReaction(root, reactions[i], wheel.spoke);
  QueltButton& middle = AddRound(root, wheel.middleName, wheel.centre);
  Label& cross = Factory::Icon(middle.node(), "Icon", CloseGlyph, 22);
  Factory::Stretch(cross.box());
  middle.icon = cross;
  middle.node().Need<QueltTooltipTarget>().key = "reaction.close.tip";
  middle.clicked.Listen(&middle.node().Add<Closer>(), &Closer::Close);
  return wheel;
}

std::vector<Node*> QueltReactionWheel::Spokes() const {
  std::vector<Node*> spokes;
  for (Node* child : node().children()) {
    if (child->active() && std::ranges::find(notSpokes, child->name) == notSpokes.end()) spokes.push_back(child);
  }
  return spokes;
}

void QueltReactionWheel::OnLateFrame() {
  if (Keyboard::WentDown(Key::Escape) && !QueltHoldsFocus::Current()) {
    Keyboard::Take(Key::Escape);
    if (InteractionsManager* manager = ManagerOf(*this)) return manager->CloseWheel();
  }
  if (int count = static_cast<int>(Spokes().size()); count != counted_) Lay();
  const Canvas* canvas = Canvas::Of(node());
  if (!canvas) return;
  constexpr float Air = 24;
  const float bars = DeviceManager::IsMobile() ? 96 : 0;  // there they reach to the middle of the screen
  const Vector2 screen = canvas->Root().node().Get<Box>()->size();
  Box& box = *node().Get<Box>();
  // For a wheel of 560, a desktop screen 1080 high gives 1.84, held at 1. A phone 420 high has 276
  // left without bars and air, which gives 0.49, raised to 0.5.
  const float fits = (std::min(screen.x, screen.y - bars) - 2 * Air) / box.height();
  node().SetLocalScale(One * std::clamp(fits, 0.5f, 1.0f));  // larger words leave less room on a phone
  // This has to follow the scaling, since BesideOneself measures with the new scale.
  if (!aside_) aside_ = BesideOneself(screen, bars / 2);
  box.SetAnchoredPosition({*aside_, -bars / 2});
}

// How far aside it stands, so that one sees oneself beside its buttons; without room for that, at least one's head. It
// stays there while it is open: nobody hits what moves.
float QueltReactionWheel::BesideOneself(Vector2 screen, float down) const {
  constexpr float Step = 10, Air = 24, WithName = 0.6f;  // the last: of a button's size, from its middle
  const Camera* eye = Camera::Main();
  if (!eye || DeviceManager::IsHeadset() || !OwnBack::SeenBy(*eye)) return 0;
  const float scale = node().localScale().x;
  const OwnBack::Parts parts = OwnBack::PartsIn(*eye);
  const std::vector<Node*> spokes = Spokes();
  const auto isFree = [&](float aside, size_t count) {
    return std::ranges::none_of(spokes, [&](const Node* spoke) {
      const Box& button = *spoke->Get<Box>();
      const Vector2 at = button.anchoredPosition() * scale + Vector2{aside, -down};
      return std::ranges::any_of(std::span(parts).first(count), [&](const Rect& part) {
        const Rect share = ShareOf(part, eye->Area());
        // Less one half and times the screen, a share is measured from the middle, as the buttons
        // are: 0.75 of a width of 1920 lies at 480.
        const Vector2 low{(share.x - 0.5f) * screen.x, (share.y - 0.5f) * screen.y},
            high{(share.right() - 0.5f) * screen.x, (share.top() - 0.5f) * screen.y};
        // The point of the part nearest to the button's middle. A button 100 wide at full scale
        // needs 60 from there, 50 for itself and 10 to spare.
        const Vector2 nearest{std::clamp(at.x, low.x, high.x), std::clamp(at.y, low.y, high.y)};
        return (at - nearest).Length() < WithName * button.width() * scale;
      });
    });
  };
  // With a screen of 1920 and a wheel of 560 at full scale, it may go 656 aside. On a screen too
  // narrow this is negative, so no shift is tried and the wheel stays in the middle.
  const float most = (screen.x - node().Get<Box>()->width() * scale) / 2 - Air;
  for (const size_t count : {parts.size(), size_t{1}}) {  // the head is the first of them
    for (float aside = 0; aside <= most; aside += Step) {
      // Both sides are tried at each distance before the next, so the smallest shift that works
      // wins.
      if (isFree(aside, count)) return aside;
      if (isFree(-aside, count)) return -aside;
    }
  }
  return 0;
}

void QueltReactionWheel::Lay() {
  auto centered = [](Node& item, Vector2 at, float size) {
    item.SetLocalScale(One);
    item.Need<Box>().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition(at).SetSize({size, size});
  };
  std::vector<Node*> spokes = Spokes();
  // Counted before anything is taken out, as OnLateFrame compares it with the full list; a smaller
  // number would make it lay them out anew each frame.
  counted_ = static_cast<int>(spokes.size());
  std::erase_if(spokes, [&](Node* item) {
    if (item->name != middleName) return false;
    centered(*item, {}, centre);
    return true;
  });
  for (size_t i = 0; i < spokes.size(); ++i) {
    // Clockwise from the first: with from at 90, four buttons stand at 90, 0, -90 and -180
    // degrees, so top, right, bottom and left.
    float angle = (from - static_cast<float>(i) * 360 / static_cast<float>(spokes.size())) * ToRadians;
    centered(*spokes[i], Vector2{std::cos(angle), std::sin(angle)} * radius, spoke);
  }
}

// ---- its buttons

void QueltReactionSpoke::OnEnable() {
  // Kept from the first time on; a scale read again later could be one that a hover had changed.
  if (!rest_) rest_ = node().localScale();
  if (ring) ring->SetActive(false);
}

void QueltReactionSpoke::OnDisable() {
  // A wheel closed under the pointer may get no exit, so the size is put back here.
  if (rest_) node().SetLocalScale(*rest_);
}

void QueltReactionSpoke::OnPointerEnter(PointerEvent&) {
  if (ring) ring->SetActive(true);
  // Reckoned from the rest scale, not the present one, so quick repeated hovers don't add up.
  QueltMotion::ScaleTo(&node(), rest_->x * hoverScale, QueltMotion::Fast());
}

void QueltReactionSpoke::OnPointerExit(PointerEvent&) {
  if (ring) ring->SetActive(false);
  QueltMotion::ScaleTo(&node(), rest_->x, QueltMotion::Fast());
}

void InteractionElement::onClick() {
  if (InteractionsManager* manager = ManagerOf(*this)) manager->PlayReaction(animID);
}
