/*
 * Gives items their look, their size and their pictures, taken from a placed item of the same type
 * or, where there is none, from a card. Results are kept per type: SourceOf finds the placed item,
 * ShapeOf copies what is drawn of it, and the looks, the measurements and the snapshots all work
 * from that copy. LookAgain drops the copy and the snapshot and then raises Changed, at which
 * every ItemLook of that type builds itself anew.
 */
#include "app/activity/items/ItemVisuals.h"

#include "app/activity/items/QueltItem.h"
#include "app/activity/items/QueltItems.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/library/preview/QueltModelStage.h"
#include "app/people/pointing/CreatorBillboard.h"
#include "app/space/looks/CanvasCopies.h"
#include "app/space/looks/DrawnCopy.h"
#include "engine/device/Texture.h"
#include "engine/files/Pixels.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

constexpr float Smallest = 0.0001f, UsualHalfWidth = 0.2f, CardSize = 0.3f;  // metres
constexpr float CardUnits = 300, CardInset = 20, CardRadius = 30;
constexpr int PlatePicture = 256;

struct Kind {
  Ref<QueltItem> source;
  std::optional<DrawnCopy> shape;  // standing on its foot
  Task<Own<Sprite>> snapshot;
};
struct VisualState {
  std::map<std::string, Kind, std::less<>> kinds;
};
PerRun<VisualState> visuals;

// Entries of a std::map stay where they are when others are added, so the reference remains good
// while further types come in.
Kind& KindOf(std::string_view type) {
  const auto known = visuals->kinds.find(type);
  return known == visuals->kinds.end() ? visuals->kinds[std::string(type)] : known->second;
}

DrawnCopy Copy(const Node& thing) {
  DrawnCopy shape = DrawnCopy::Of(thing);
  if (shape.parts.empty()) return shape;
  const Vector3 middle = shape.box.center();
  // Puts the middle of the underside on the origin: a box from (1, 2, 1) to (3, 5, 3) ends up from
  // (-1, 0, -1) to (1, 3, 1).
  shape.Shift(-Vector3{middle.x, shape.box.min.y, middle.z});
  return shape;
}

const DrawnCopy* ShapeOf(std::string_view type) {
  // This has to come before the kept shape is used, because SourceOf throws away a shape that was
  // copied from an earlier source.
  const QueltItem* source = ItemVisuals::SourceOf(type);
  if (!source) return nullptr;
  Kind& kind = KindOf(type);
  // No value means not copied yet; a copy without parts means there is nothing to draw, and it is
  // kept so that the copying isn't repeated at each call.
  if (!kind.shape) kind.shape = Copy(source->node());
  return kind.shape->parts.empty() ? nullptr : &*kind.shape;
}

float Fit(Vector3 size, float most) {
  const float largest = std::max({size.x, size.y, size.z});
  // Only ever shrinks: with `most` at 0.3, a largest side of 1.2 gives 0.25, while one of 0.2
  // stays at 1.
  return largest > most && largest > Smallest ? most / largest : 1;
}

// Builds itself anew when the thing that it copies comes, goes or changes.
class ItemLook final : public Component {
 public:
  std::string type;
  float most = 1;
  bool card = false;

  void OnCreate() override {
    ItemVisuals::Changed->Listen(this, &ItemLook::Hear);
    QueltItems::TypeChanged->Listen(this, &ItemLook::HearType);
    Build();
  }

 private:
  void Hear(const std::string& changed) {
    if (changed == type) Build();
  }
  void HearType(const std::string& changed) {
    // Only a card shows something of the definition, its icon; a copied shape doesn't depend on
    // it.
    if (card && changed == type) Build();
  }
  void Build() {
    if (content_) DestroyNow(*content_);
    const DrawnCopy* shape = ShapeOf(type);
    card = !shape;
    content_ = node().AddHiddenChild(card ? "Card" : "Parts");
    if (shape) {
      content_->SetLocalScale(One * Fit(shape->box.size(), most));
      shape->AddTo(*content_);
      CanvasCopies::Add(ItemVisuals::SourceOf(type)->node(), *content_, shape->shifted);
    } else {
      AddCard();
    }
    content_->SetActive(true);
    if (auto* box = node().Get<Collider>()) FitBox(*box, shape);
  }
  void FitBox(Collider& box, const DrawnCopy* shape) const {
    constexpr float Least = 0.15f;  // metres: one has to get hold of a coin
    const float size = std::min(CardSize, most);
    const Bounds card{{-size / 2, 0, -size / 2}, {size / 2, size, size / 2}}, &all = shape ? shape->box : card;
    const float fit = shape ? Fit(all.size(), most) : 1;
    // The box follows the scaled shape, but no side gets shorter than 0.15: a coin 0.02 thick is
    // still 0.15 thick to the pointer, around the same centre.
    box.SetBox(all.center() * fit, Max(all.size() * fit, One * Least));
  }
  void AddCard() {
    const float size = std::min(CardSize, most);
    content_->Add<Canvas>([](Canvas& canvas) {
      canvas.SetKind(Canvas::Kind::World);
      canvas.textSharpness = 4;
    });
    content_->Add<CreatorBillboard>();
    content_->Add<UI::QueltPaper>();
    content_->Need<Box>().SetSize({CardUnits, CardUnits});
    // The card is laid out 300 units wide and scaled down to metres: a size of 0.3 gives a scale
    // of 0.001.
    content_->SetLocalScale(One * (size / CardUnits));
    content_->SetLocalPosition(Up * (size / 2));
    Image& plate = UI::QueltUIFactory::Panel(*content_, "Plate", UI::ColorRole::Surface, CardRadius);
    UI::QueltUIFactory::Stretch(plate.box());
    const auto def = QueltItems::Known(type);
    // The card goes up without an icon for now; HearType builds it again once TypeChanged names
    // this type.
    if (!def) QueltItems::Resolve(type).Forget();  // somebody else may have got it from a script or a role
    CreatorPicture::Show(plate, def ? def->icon : "", {.inset = CardInset, .icon = CardUnits / 2});
  }
  Ref<Node> content_;
};

// A photograph from the front, the right and above.
Pixels Photograph(const Node& thing, const DrawnCopy& shape, int size) {
  constexpr float Yaw = 28, Pitch = 12, Zoom = 0.95f;
  Node& copy = Scenes::Active().Add("ItemPicture");
  copy.SetActive(false);
  shape.AddTo(copy);
  CanvasCopies::Add(thing, copy, shape.shifted);
  const Own<QueltModelStage> stage = ::Make<QueltModelStage>();
  Pixels picture;
  if (stage->Load(copy, size, size)) {
    stage->Stand();
    stage->Draw(Yaw, Pitch, Zoom);
    picture = stage->Taken();
  }
  // Reached whether or not the stage could load the copy, so neither of the two stays behind; the
  // picture is empty if it couldn't.
  stage->Dispose();
  DestroyNow(copy);
  return picture;
}

Task<Own<Sprite>> Snapshot(std::string type) {
  co_await EndOfFrame();
  // Asked for only after the wait, since the source may have gone or changed by the end of the
  // frame.
  const DrawnCopy* shape = ShapeOf(type);
  if (!shape) co_return nullptr;
  co_return ::Make<Sprite>(::Make<Texture>(Photograph(ItemVisuals::SourceOf(type)->node(), *shape, PlatePicture)));
}

}  // namespace

Node& ItemVisuals::Make(std::string_view type, float most, Node* parent, bool pointedAt) {
  Node& look = parent ? parent->AddChild("ItemLook") : Scenes::Active().Add("ItemLook");
  // The collider goes on ahead of the ItemLook, whose Build sizes it only if it finds one there.
  if (pointedAt) look.Add<Collider>().SetTrigger(true);
  look.Add<ItemLook>([&](ItemLook& made) {
    made.type = type;
    made.most = most;
  });
  return look;
}

bool ItemVisuals::IsCard(const Node& look) {
  const auto* made = look.Get<ItemLook>();
  return made && made->card;
}

float ItemVisuals::HalfWidth(std::string_view type, float most) {
  const DrawnCopy* shape = ShapeOf(type);
  if (!shape) return UsualHalfWidth;
  const Vector3 size = shape->box.size();
  // Fit goes by the largest of all three sides, so height narrows a look too: 0.6 wide, 1.2 high
  // and 0.4 deep with `most` at 0.6 is halved, which gives 0.15.
  return std::max(size.x, size.z) / 2 * Fit(size, most);
}

float ItemVisuals::Height(std::string_view type, float most) {
  const DrawnCopy* shape = ShapeOf(type);
  return shape ? shape->box.size().y * Fit(shape->box.size(), most) : std::min(CardSize, most);
}

QueltItem* ItemVisuals::SourceOf(std::string_view type) {
  if (type.empty()) return nullptr;
  Kind& kind = KindOf(type);
  // A remembered source counts only while it exists and its block still has this type; otherwise
  // its shape goes and the present items are searched again.
  if (kind.source && kind.source->block().type == type) return kind.source.Get();
  kind.shape.reset();
  kind.source = nullptr;
  for (QueltItem* item : QueltItem::Present()) {
    if (item->block().type == type) {
      kind.source = item;
      break;
    }
  }
  return kind.source.Get();
}

Bounds ItemVisuals::BoundsOf(const Node& object, const Node* except) {
  Bounds all;
  for (const Renderer* part : object.AllBelow<Renderer>(false)) {
    if (part->mesh() && part->enabled() && !(except && part->node().IsBelow(*except))) all.Add(part->WorldBounds());
  }
  return all.Empty() ? Bounds{object.position(), object.position()} : all;
}

Task<Own<Sprite>> ItemVisuals::Picture(std::shared_ptr<const ItemDef> def) {
  if (!def) co_return nullptr;
  if (!def->icon.empty()) {
    // An icon that can't be had falls through to the snapshot.
    if (Own<Sprite> icon = co_await CreatorPictures::Get(def->icon)) co_return icon;
  }
  if (!SourceOf(def->id)) co_return nullptr;
  Task<Own<Sprite>>& snapshot = KindOf(def->id).snapshot;
  // Callers share a snapshot that is under way or done; a new one starts only if there is none, or
  // if the last one failed or brought no picture.
  if (!snapshot || snapshot.Failed() || (snapshot.Done() && !snapshot.Result())) snapshot = Snapshot(def->id);
  // LookAgain can replace the kept snapshot during the wait, so the caller waits on a copy of its
  // own.
  const Task<Own<Sprite>> coming = snapshot;
  co_return co_await coming;
}

std::string ItemVisuals::Shoot(const Node& object, int size) {
  const DrawnCopy shape = Copy(object);
  if (shape.parts.empty()) return {};
  const std::vector<uint8_t> file = Photograph(object, shape, size).EncodePng();
  return {file.begin(), file.end()};
}

void ItemVisuals::LookAgain(const std::string& type) {
  const auto known = visuals->kinds.find(type);
  if (known != visuals->kinds.end()) {
    // Cleared before Changed is raised, because the listeners ask for the shape right away and
    // would get the old one.
    known->second.shape.reset();
    known->second.snapshot = {};
  }
  (*Changed)(type);
}

}  // namespace Quelt::Creator
