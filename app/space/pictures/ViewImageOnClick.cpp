#include "app/space/pictures/ViewImageOnClick.h"

#include "app/interface/kit/QueltParts.h"
#include "app/people/hands/QueltPointerMode.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"
#include "engine/input/Mouse.h"
#include "engine/interface/HitTester.h"
#include "engine/scene/Clock.h"

void ViewImageOnClick::OnStart() { Watch(); }

void ViewImageOnClick::OnFrame() {
  if (Clock::RealTime() < nextWatch_) return;
  nextWatch_ = Clock::RealTime() + WatchSeconds;
  Watch();
  if (growUntil_ > Clock::RealTime() && Drawn()) Grow();
}

// Its parts may come later than the picture itself.
void ViewImageOnClick::Watch() {
  if (std::exchange(watchedTree_, node().TreeSize()) == node().TreeSize()) return;
  for (Collider* collider : Quelt::UI::QueltParts::Colliders(&node())) {
    Node& part = collider->node();
    if (&part == &node() || part.Get<ViewImageClickRelay>()) continue;
    part.Add<ViewImageClickRelay>([this](ViewImageClickRelay& relay) { relay.owner = Ref<ViewImageOnClick>(this); });
  }
}

SpriteRenderer* ViewImageOnClick::Drawn() {
  if (!spriteRenderer) spriteRenderer = Ref<SpriteRenderer>(node().Below<SpriteRenderer>());
  return spriteRenderer && spriteRenderer->sprite() ? spriteRenderer.Get() : nullptr;
}

std::string ViewImageOnClick::CaptionOf() const {
  std::string name = node().Get<RuntimeMadeObject>() ? Text::Trim(node().name) : "";
  bool number = std::all_of(name.begin(), name.end(), [](char letter) { return letter >= '0' && letter <= '9'; });
  return number ? "" : name;
}

void ViewImageOnClick::Grow() {
  if (!ViewImageOnClickManager::Instance->Get()) return;
  SpriteRenderer* drawn = Drawn();
  growUntil_ = drawn ? -1 : Clock::RealTime() + GrowWaitSeconds;
  if (!drawn) return;
  Vector3 scale = node().localScale();
  ViewImageOnClickManager::Show(drawn->sprite(), scale.x <= scale.y, CaptionOf());
  LastGrown = Ref<ViewImageOnClick>(this);
}

bool ViewImageOnClick::CanPressNow() { return !QueltPointerMode::IsEditing() && !ViewImageOnClickManager::IsOpen(); }

// From the eyes or from the player: in the third person these are some metres apart.
bool ViewImageOnClick::Within() const {
  if (maxClickDistance <= 0) return maxClickDistance == 0;
  Camera* eyes = Camera::Main();
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance->Get();
  for (const Node* from : {eyes ? &eyes->node() : nullptr, player ? &player->node() : nullptr}) {
    if (from && Distance(from->position(), node().position()) <= maxClickDistance) return true;
  }
  return false;
}

bool ViewImageOnClick::ClickWouldOpen() { return CanPressNow() && Drawn() && Within(); }

void ViewImageOnClick::OnPointer(Message message) {
  if (message != Press || !CanPressNow() || !Within()) return;
  Mouse* mouse = Mouse::Current();
  if (mouse && Hits::First(mouse->position())) return;  // meant for the interface before it
  Grow();
}
