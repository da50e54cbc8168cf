#include "app/classroom/boards/BeforeBoard.h"

#include "app/classroom/boards/WhiteboardToolbar.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/MeantInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/InTheWay.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/QueltTagFacing.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/AlongGround.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"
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

void BeforeBoard::OnCreate() {
  UI::MeantInRoom::Asked->Listen(this, [this](UI::MeantInRoom& meant) { meant.isCloseWork |= board_ && !isTaken_; });
  // From where they stand, the board may hide something, and would fade away.
  InTheWay::AllStays->Add(this, &BeforeBoard::IsAtWork);
}

void BeforeBoard::Watch(QueltWhiteboard* board) {
  board_ = board;
  if (!board) return OnDisable();
  isTaken_ = false;
  heading_.reset();
  if (DeviceManager::IsMobile()) quiet_->emplace(WhiteboardToolbar::SortingOrder);
  Wake();
}

void BeforeBoard::OnDisable() {
  aside_->clear();
  quiet_->reset();
}

BeforeBoard::Pose BeforeBoard::CloseTo(const QueltWhiteboard& board, const Camera& camera) {
  // Shares of the picture. The toolbar stands below, and others have bars beside the board and above it.
  constexpr float High = 0.72f;
  const bool hasBars = !DeviceManager::IsMobile();
  const float wide = hasBars ? 0.78f : 0.94f, lower = hasBars ? 0.01f : 0.1f;
  constexpr float Off = 0.1f, Nearest = 0.4f;  // metres
  const Vector3 facing = board.Frame().facing.Unit(), up = board.Frame().up.Unit(),
                middle = board.ToWorld({0.5f, 0.5f});
  const Vector2 size = board.Size(), picture = camera.PixelSize();
  const float tall = 2 * std::tan(camera.fieldOfView * ToRadians / 2);  // at a metre
  float away = std::max(size.y / (tall * High), size.x / (tall * picture.x / picture.y * wide));
  static const uint32_t things =
      Physics::Filter::Usual & ~Layers::Mask({"Player", "LocalAvatarBody", "LocalAvatarHead"});
  Physics::Hit wall;
  if (Physics::Cast({middle + facing * Off, facing}, wall, away, {things, Physics::Filter::Pass}))
    away = std::max(wall.distance, Nearest);
  return {middle + facing * away - up * (lower * tall * away), Quaternion::Looking(-facing, up)};
}

// Whoever walks or looks around wants to see something else than the board.
bool BeforeBoard::Acts() {
  constexpr float Turned = 0.5f;  // degrees
  const CameraOrbit* orbit = CameraOrbit::Current();
  const PlayerMovement* player = PlayerMovement::Instance();
  if (DeviceManager::IsMobile() || !orbit || !player) return false;
  const Vector2 heading{orbit->xDeg, orbit->yDeg};
  if (!heading_) heading_ = heading;
  return player->MoveInput() != Vector2{} || (heading - *heading_).Length() > Turned;
}

void BeforeBoard::MoveView() {
  constexpr float Glides = 0.25f;  // seconds: one may draw at once
  Camera* camera = QueltViewer::Camera();
  if (!camera) {
    way_ = 0;
    return;
  }
  isTaken_ = isTaken_ || (board_ && Acts());
  const bool isWanted = board_ && !isTaken_;
  if (isWanted) close_ = CloseTo(*board_, *camera);
  const bool jumps = DeviceManager::IsMobile() || UI::QueltMotion::Reduced();
  const float step = jumps ? 1 : Clock::Delta() / Glides;
  way_ = Clamp01(way_ + (isWanted ? step : -step));
  if (way_ == 0) return;
  const float share = way_ * way_ * (3 - 2 * way_);
  Node& eye = camera->node();
  eye.SetPosition(Lerp(eye.position(), close_.place, share));
  eye.SetRotation(Slerp(eye.rotation(), close_.turn, share));
}

bool BeforeBoard::Covers(const PlayerNetworkSetup& person, const QueltWhiteboard& board) {
  constexpr float Shoulders = 0.4f, Around = 0.8f, Heights[] = {0.3f, 0.9f, 1.3f, 1.7f};
  const Node* eye = QueltViewer::Eye();
  if (!eye) return false;
  // Where the view comes close, it may stand within somebody's hair, or right behind an arm.
  if (FlatDistance(eye->position(), person.node().position()) < Around) return true;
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
  MoveView();
  if (!board_) {
    OnDisable();
    if (way_ == 0) Rest();
    return;
  }
  const auto wanted = [&](const PlayerNetworkSetup* person) { return person && Covers(*person, *board_); };
  std::erase_if(*aside_,
                [&](const Aside& one) { return !wanted(one.person.Get()) || one.model != one.person->model(); });
  for (const Ref<PlayerNetworkSetup>& person : *PlayerNetworkSetup::Live) {
    const bool known = std::ranges::any_of(*aside_, [&](const Aside& one) { return one.person == person; });
    if (!known && wanted(person.Get())) aside_->emplace_back(*person);
  }
}

}  // namespace Quelt::Whiteboard
