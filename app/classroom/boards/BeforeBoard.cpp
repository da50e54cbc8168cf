#include "app/classroom/boards/BeforeBoard.h"

#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/QueltTagFacing.h"
#include "app/people/pointing/QueltViewer.h"

namespace Quelt::Whiteboard {

namespace {

void ShowName(const PlayerNetworkSetup* person, bool shown) {
  auto* name = person && person->avatarUI ? person->avatarUI->Get<QueltTagFacing>() : nullptr;
  if (name) name->SetHiddenForMe(!shown);
}

}  // namespace

BeforeBoard::Aside::Aside(PlayerNetworkSetup& who) : person(who), model(who.model()) {
  for (Renderer* part : model ? model->AllBelow<Renderer>() : std::vector<Renderer*>()) parts.emplace_back(*part);
  ShowName(person.Get(), false);
}

BeforeBoard::Aside& BeforeBoard::Aside::operator=(Aside&& other) noexcept {
  std::swap(person, other.person);
  std::swap(model, other.model);
  std::swap(parts, other.parts);
  return *this;
}

BeforeBoard::Aside::~Aside() { ShowName(person.Get(), true); }

void BeforeBoard::Watch(QueltWhiteboard* board) {
  board_ = board;
  if (board) return Wake();
  aside_->clear();
  Rest();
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
  const auto wanted = [&](const PlayerNetworkSetup* person) { return person && Covers(*person, *board_); };
  std::erase_if(*aside_,
                [&](const Aside& one) { return !wanted(one.person.Get()) || one.model != one.person->model(); });
  for (const Ref<PlayerNetworkSetup>& person : *PlayerNetworkSetup::Live) {
    const bool known = std::ranges::any_of(*aside_, [&](const Aside& one) { return one.person == person; });
    if (!known && wanted(person.Get())) aside_->emplace_back(*person);
  }
}

}  // namespace Quelt::Whiteboard
