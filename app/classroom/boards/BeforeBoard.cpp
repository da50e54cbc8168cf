#include "app/classroom/boards/BeforeBoard.h"

#include "app/classroom/boards/WhiteboardToolbar.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/QueltTagFacing.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Layers.h"

namespace Quelt::Whiteboard {

// One's own name is mostly hidden anyway: then that isn't ours to end.
BeforeBoard::Aside::Aside(PlayerNetworkSetup& who) : person(who), model(who.model()) {
  for (Renderer* part : model ? model->AllBelow<Renderer>() : std::vector<Renderer*>()) parts.emplace_back(*part);
  auto* tag = who.avatarUI ? who.avatarUI->Get<QueltTagFacing>() : nullptr;
  if (!tag || tag->HiddenForMe()) return;
  name = tag;
  tag->SetHiddenForMe(true);
}

BeforeBoard::Aside& BeforeBoard::Aside::operator=(Aside&& other) noexcept {
  std::swap(person, other.person);
  std::swap(model, other.model);
  std::swap(name, other.name);
  std::swap(parts, other.parts);
  return *this;
}

BeforeBoard::Aside::~Aside() {
  if (name) name->SetHiddenForMe(false);
}

void BeforeBoard::Watch(QueltWhiteboard* board) {
  board_ = board;
  if (!board) {
    OnDisable();
    return Rest();
  }
  if (DeviceManager::IsMobile()) quiet_->emplace(WhiteboardToolbar::SortingOrder);
  Wake();
}

void BeforeBoard::OnDisable() {
  aside_->clear();
  quiet_->reset();
}

// The view has its own place again as soon as nobody draws.
void BeforeBoard::ComeClose(const QueltWhiteboard& board) {
  constexpr float High = 0.74f, Wide = 0.94f, Lower = 0.1f;  // shares of the picture: the toolbar stands below
  constexpr float Off = 0.1f, Nearest = 0.4f;                // metres
  Camera* camera = QueltViewer::Camera();
  if (!camera) return;
  const Vector3 facing = board.Frame().facing.Unit(), up = board.Frame().up.Unit(),
                middle = board.ToWorld({0.5f, 0.5f});
  const Vector2 size = board.Size(), picture = camera->PixelSize();
  const float tall = 2 * std::tan(camera->fieldOfView * ToRadians / 2);  // at a metre
  float away = std::max(size.y / (tall * High), size.x / (tall * picture.x / picture.y * Wide));
  static const uint32_t things =
      Physics::Filter::Usual & ~Layers::Mask({"Player", "LocalAvatarBody", "LocalAvatarHead"});
  Physics::Hit wall;
  if (Physics::Cast({middle + facing * Off, facing}, wall, away, {things, Physics::Filter::Pass}))
    away = std::max(wall.distance, Nearest);
  camera->node().SetPosition(middle + facing * away - up * (Lower * tall * away));
  camera->node().SetRotation(Quaternion::Looking(-facing, up));
}

bool BeforeBoard::Covers(const PlayerNetworkSetup& person, const QueltWhiteboard& board) {
  constexpr float Shoulders = 0.4f, Heights[] = {0.3f, 0.9f, 1.3f, 1.7f};
  const Node* eye = QueltViewer::Eye();
  if (!eye) return false;
  const Vector3 from = eye->position(), aside = eye->rotation() * Right * Shoulders;
  for (float height : Heights) {
    for (float side : {-1.0f, 0.0f, 1.0f}) {
      const Vector3 at = person.node().position() + Up * height + aside * side;
      float length = 0;
      if (board.Raycast({from, at - from}, &length) && length > Distance(from, at)) return true;
    }
  }
  return false;
}

void BeforeBoard::OnLateFrame() {
  if (!board_) return Watch(nullptr);
  if (DeviceManager::IsMobile()) ComeClose(*board_);
  const auto wanted = [&](const PlayerNetworkSetup* person) { return person && Covers(*person, *board_); };
  std::erase_if(*aside_,
                [&](const Aside& one) { return !wanted(one.person.Get()) || one.model != one.person->model(); });
  for (const Ref<PlayerNetworkSetup>& person : *PlayerNetworkSetup::Live) {
    const bool known = std::ranges::any_of(*aside_, [&](const Aside& one) { return one.person == person; });
    if (!known && wanted(person.Get())) aside_->emplace_back(*person);
  }
}

}  // namespace Quelt::Whiteboard
