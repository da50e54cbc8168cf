/*
 * Lists what can be pressed, dragged or used, and turns one and the same aim into mouse moves,
 * touches or the reach of a headset's hand. PathOf gives a node from these lists a name, by which
 * Named finds it again in a later list. SpotOf tells where to aim, MoveTo remembers that in at_,
 * and Hold or Press acts there. A finger comes down at at_, so MoveTo has to come before Hold.
 */
#include "tests/support/app/AnyHand.h"

#include "app/network/Multiplayer.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/controls/Control.h"
#include "tests/support/app/OnPanel.h"

// Takes the names of up to four nodes above this one, but stops at the first without a name. Line
// breaks turn into spaces, which keeps a path on one line.
std::string AnyHand::PathOf(const Node& node) {
  constexpr int Steps = 4;
  std::string path = node.name;
  const Node* above = node.parent();
  for (int i = 0; i < Steps && above && !above->name.empty(); ++i, above = above->parent())
    path = above->name + "/" + path;
  std::ranges::replace(path, '\n', ' ');
  return path;
}

std::vector<Node*> AnyHand::Controls() {
  std::vector<Node*> all;
  const auto look = [&](Node& top) {
    for (Component* one : top.AllBelow<Component>(false)) {
      const auto* control = dynamic_cast<Control*>(one);
      const bool hears =
          control ? control->Usable() : dynamic_cast<DragHandler*>(one) || dynamic_cast<DownHandler*>(one);
      Node& node = one->node();
      if (!hears || !node.Get<Box>() || !Canvas::Of(node)) continue;
      // Without an account, or the spaces that it enters, nobody could go on.
      const bool staysOut = node.name.find("SignOut") != std::string::npos ||
                            (!Multiplayer::InRoom() && node.name.find("elete") != std::string::npos);
      // A node may have several components that hear. Looking at the last entry alone is enough
      // while the components of one node follow each other.
      if (!staysOut && (all.empty() || all.back() != &node)) all.push_back(&node);
    }
  };
  for (Scene* scene : Scenes::All()) look(scene->top());
  look(Scenes::Kept().top());
  return all;
}

std::vector<Node*> AnyHand::Things() {
  std::vector<Node*> all;
  for (const auto* one : Scenes::Active().top().AllBelow<QueltInteractable>(false)) all.push_back(&one->node());
  for (const auto* one : *RuntimeMadeObject::All) {
    if (one->node().shown()) all.push_back(&one->node());
  }
  return all;
}

// Paths needn't be unique: the first node that fits is taken, and null says that there is none.
Node* AnyHand::Named(const std::vector<Node*>& all, const std::string& path) {
  const auto found = std::ranges::find(all, path, [](const Node* one) { return PathOf(*one); });
  return found == all.end() ? nullptr : *found;
}

// Gives nothing for a control that is covered, which Stage::Aim reports by throwing, or whose
// pixel isn't inside the screen. For a headset, what lies on a canvas in the world is reached at
// its own position, and the rest only while the virtual screen shows.
std::optional<AnyHand::Spot> AnyHand::SpotOf(Node& node) const {
  if (wearer_ && Canvas::Of(node)->kind() == Canvas::Kind::World) return Spot{{}, node.position()};
  if (wearer_ && !QueltVirtualScreen::Instance->IsShowing()) return {};
  try {
    const Vector2 pixel = Stage::Aim(node), size = Screen::Size();
    if (wearer_) return Spot{{}, OnPanel(node)};
    if (pixel.x > 0 && pixel.y > 0 && pixel.x < size.x && pixel.y < size.y) return Spot{pixel, {}};
  } catch (const std::exception&) {  // something lies over it
  }
  return {};
}

// A finger that isn't down has nothing to move, so on a phone the spot is only remembered until
// Hold touches there.
void AnyHand::MoveTo(const Spot& spot) {
  at_ = spot;
  if (wearer_) {
    wearer_->Reach(Hand::Right, wearer_->Rig().RightHand()->position(), spot.place);
    who_.Run(0.05);
  } else if (!DeviceManager::IsMobile()) {
    who_.stage.MoveMouse(spot.pixel);
  } else if (holds_) {
    who_.stage.Touch(spot.pixel);
  }
}

void AnyHand::Hold(bool on) {
  holds_ = on;
  if (wearer_) {
    wearer_->headset.hand(Hand::Right).trigger = on;
    who_.Run(0.05);
  } else if (!DeviceManager::IsMobile()) {
    who_.stage.HoldMouse(on);
  } else {
    on ? who_.stage.Touch(at_.pixel) : who_.stage.LiftFinger();
  }
}

void AnyHand::Press(int times) {
  for (; times > 0; --times) {
    Hold(true);
    Hold(false);
  }
}

// Each step starts where the last one ended, so four steps add up. Unless Below(3) gives 0, a step
// goes up to 400 pixels along each axis; for a hand the same number counts as thousandths, so 400
// becomes 0.4.
void AnyHand::Slip(Random chance) {
  const float most = chance.Below(3) ? 400.0f : 12.0f;
  for (int i = 0; i < 4; ++i) {
    const Vector2 by{chance.Between(-most, most), chance.Between(-most, most)};
    MoveTo({at_.pixel + by, at_.place + (Right * by.x + Up * by.y) * 0.001f});
  }
}

void AnyHand::Grip(bool on) {
  if (wearer_) wearer_->headset.hand(Hand::Right).grip = on;
}
