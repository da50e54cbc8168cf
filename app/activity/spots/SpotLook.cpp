// What is seen of a drop spot: the items in it, where the next one would lie, and the plate above.
#include "app/activity/items/ItemLooks.h"
#include "app/activity/items/ItemVisuals.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/activity/spots/SpotLabel.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/people/players/MyFeet.h"
#include "app/people/pointing/Presence.h"
#include "app/space/nodes/EditBounds.h"
#include "base/BoxDistance.h"
#include "engine/animation/Animator.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

namespace {

constexpr Color Red{0.95f, 0.35f, 0.4f, 1}, Green{0.3f, 0.9f, 0.5f, 1};

void Mark(Node& look, float top) {
  constexpr Vector3 Bar{0.12f, 0.015f, 0.025f};
  Node& mark = look.AddChild("Mark");
  mark.SetLocalPosition(Up * (top + 0.06f));
  for (const float turned : {45.f, -45.f})
    CreatorMarkers::Part(mark, Mesh::Box(), {}, Quaternion::Around(Up, turned), Bar, Red);
}

}  // namespace

Animator* QueltDropSpot::Person() const {
  auto* animator = node().Below<Animator>();
  return animator && animator->IsHuman() && animator->Bone(HumanBone::RightHand) ? animator : nullptr;
}

bool QueltDropSpot::Shown() const { return ActiveAndEnabled() && Presence::Of(node()) == Presence::Here; }

Bounds QueltDropSpot::Own() const {
  if (box_.Empty() || !holder_) return {node().position(), node().position()};
  return box_.Transformed(holder_->world());
}

void QueltDropSpot::OnLateFrame() {
  if (holder_) {
    holder_->SetPosition(node().position());
    holder_->SetRotation(node().rotation());
    PlaceLabel();
  }
  Rest();
}

Node& QueltDropSpot::Place(const SpotEntry& entry, Node& under, float size) {
  Node& look = ItemVisuals::Make(entry.unit.type, size, &under, true);
  look.name = "SpotItem_" + entry.id;
  look.Add<QueltSpotItem>([&](QueltSpotItem& made) {
    made.spot = *this;
    made.entry = entry;
  });
  if (!entry.right) Mark(look, ItemVisuals::Height(entry.unit.type, size));
  return look;
}

std::vector<QueltSpotItem*> QueltDropSpot::Items() const {
  std::vector<QueltSpotItem*> items;
  for (const auto& [id, look] : drawn_) {
    if (look && look->shown()) items.push_back(&look->Need<QueltSpotItem>());
  }
  return items;
}

void QueltDropSpot::Draw() {
  if (!holder_) holder_ = Scenes::Active().Add("DropSpot");
  holder_->SetPosition(node().position());
  holder_->SetRotation(node().rotation());
  holder_->SetActive(Shown());
  box_ = EditBounds::TryMeasure(*holder_, node()).value_or(Bounds{{}, {}});
  const auto drop = [](const Ref<Node>& look) {
    if (look) DestroyNow(*look);
  };
  if (const Animator* person = Person()) {
    for (const auto& [id, look] : std::exchange(drawn_, {})) drop(look);
    if (label_) label_->node().SetActive(false);
    if (Shown()) DrawInHand(*person->Bone(HumanBone::RightHand));
    return;
  }
  std::erase_if(drawn_, [&](const auto& one) {
    const auto entry = std::ranges::find(contents_, one.first, &SpotEntry::id);
    const bool stays = one.second && entry != contents_.end() && !entry->gone;
    if (!stays) drop(one.second);
    return !stays;
  });
  const float size = ItemSize();
  for (const SpotEntry& entry : contents_) {
    if (entry.gone) continue;
    Ref<Node>& look = drawn_[entry.id];
    if (!look) look = Place(entry, *holder_, size);
    look->Need<QueltSpotItem>().entry = entry;
    look->SetLocalPosition(SlotPlace(entry.slot, &entry));
  }
  PlaceLabel();
}

// Somebody has only one hand free: the last thing given to them is seen.
void QueltDropSpot::DrawInHand(Node& hand) {
  constexpr float Size = 0.25f;  // metres
  const auto last = std::ranges::find(contents_.rbegin(), contents_.rend(), false, &SpotEntry::gone);
  if (last == contents_.rend()) return;
  Node& look = Place(*last, hand, Size);
  look.SetLocalPosition({0, -0.05f, 0.06f});
  drawn_[last->id] = look;
}

void QueltDropSpot::PlaceLabel() {
  if (Person() || !Shown()) {  // a body may have come after the label
    if (label_) label_->node().SetActive(false);
    return;
  }
  if (!label_) label_ = SpotLabel::Make(*holder_, node());
  label_->node().SetActive(true);
  const int lying = Lying(contents_);
  std::string text = ShownName() + "  ·  ";
  if (block().goal >= 1)
    text += std::to_string(RightCount()) + " / " + std::to_string(block().goal);
  else
    text += std::to_string(lying) + (block().holds >= 1 ? " / " + std::to_string(block().holds) : "");
  if (!block().total.empty()) text += "  ·  " + TotalInWords();
  label_->Say(text, Complete());
  float top = Own().max.y;
  for (const auto& [id, look] : drawn_) {
    if (look) top = std::max(top, ItemVisuals::BoundsOf(*look).max.y);
  }
  const Vector3 middle = Own().center();
  label_->Place({middle.x, top, middle.z}, Own());
}

// ---- where the items lie

Vector3 QueltDropSpot::SlotPlace(int slot, const SpotEntry* entry) const {
  constexpr float Used = 0.85f;  // of the thing's upper side
  if (block().arrange == "free" && entry && entry->at.size() == 3) return {entry->at[0], entry->at[1], entry->at[2]};
  const Vector3 size = box_.size(), middle = box_.center(), top{middle.x, box_.max.y, middle.z};
  const int room = block().holds >= 1 ? block().holds : std::max(6, Count() + 1);
  const float n = static_cast<float>(slot);
  if (block().arrange == "grid") {
    const int columns = static_cast<int>(std::ceil(std::sqrt(static_cast<float>(room))));
    const int rows = (room + columns - 1) / columns;
    const auto share = [](int at, int of) { return (static_cast<float>(at) + 0.5f) / static_cast<float>(of) - 0.5f; };
    return top + Vector3{size.x * share(slot % columns, columns), 0, size.z * share(slot / columns, rows)} * Used;
  }
  if (block().arrange == "pile")
    return top + Vector3{0.06f * std::sin(2.4f * n), 0.08f * n, 0.06f * std::cos(2.4f * n)};
  return room < 2 ? top : top + Vector3{size.x * (n / static_cast<float>(room - 1) - 0.5f) * Used, 0, 0};
}

float QueltDropSpot::ItemSize() const {
  const Vector3 size = box_.size();
  const int room = block().holds >= 1 ? block().holds : std::max(6, Count() + 1);
  float each = std::min(size.x, size.z);
  if (block().arrange == "grid") each /= std::ceil(std::sqrt(static_cast<float>(room)));
  if (block().arrange == "row") each = size.x / static_cast<float>(std::max(1, room));
  return std::clamp(each * 0.9f, 0.08f, 0.6f);
}

// ---- where the next one would lie

void QueltDropSpot::ShowGhosts() {
  for (QueltDropSpot* spot : Present()) {
    // It, or what it hangs under, may have been hidden or shown.
    if (spot->holder_ && spot->holder_->active() != spot->Shown()) spot->Draw();
    if (QueltBag::Hand() || spot->ghost_) spot->ShowGhost();
  }
}

void QueltDropSpot::ShowGhost() {
  constexpr float Chest = 1, Solid = 0.35f;
  const ItemUnit* held = QueltBag::Hand();
  const std::optional<Vector3> feet = MyFeet();
  std::string key;
  if (held && feet && holder_ && Shown() && !Person() && !Full()) {
    const Vector3 from = *feet + Up * Chest;
    const Bounds own = Own();
    if (Distance(NearestIn(own, from), from) <= Reach) key = held->type + (Accepts(*held) ? "+" : "-");
  }
  if (std::exchange(ghostKey_, key) != key) {
    if (ghost_) DestroyNow(*ghost_);
    if (!key.empty()) {
      ghost_ = ItemVisuals::Make(held->type, ItemSize(), holder_.Get());
      ghost_->name = "SpotGhost";
      for (Renderer* part : ghost_->AllBelow<Renderer>()) {
        std::ranges::fill(part->materials, CreatorMarkers::Material());
        CreatorMarkers::Tint(*part, (key.ends_with('+') ? Green : Red).WithAlpha(Solid));
      }
    }
  }
  if (!ghost_) return;
  const auto ahead = block().arrange == "free" ? QueltItemHold::PlaceAhead(0.5f) : std::nullopt;
  if (!ahead) return ghost_->SetLocalPosition(SlotPlace(FreeSlot(contents_), nullptr));
  const Vector3 at = NearestIn(box_, holder_->world().Inverse().Point(ahead->place));
  ghost_->SetLocalPosition({at.x, box_.max.y, at.z});
}

}  // namespace Quelt::Creator
