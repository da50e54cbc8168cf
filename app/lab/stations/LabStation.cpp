/*
 * Draws a station as a marked area on the ground and keeps track of the objects that stand on it.
 * While it is shown, Gather runs on each slow tick: it lets go of members that have left, takes in
 * objects that have no station, and renews the title. An object's Station and this station's
 * members_ are kept in step that way, and other lab code finds its station through the former.
 * Draw lays out everything that depends on size or ownership, and RequestReset hands the objects
 * concerned to LabReset.
 */
#include "app/lab/stations/LabStation.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/lab/core/LabClaims.h"
#include "app/lab/core/LabRunner.h"
#include "app/lab/stations/LabReset.h"
#include "app/lab/stations/LabShuffle.h"
#include "app/network/NetView.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/pointing/GrowsToRead.h"
#include "app/space/nodes/ElementText.h"
#include "base/Text.h"
#include "engine/physics/Collider.h"
#include "engine/render/LineRenderer.h"

namespace Quelt::Interactables {

using UI::QueltLoc;

namespace {

constexpr Color Claimed{0.2f, 0.55f, 0.95f}, ForAll{0.25f, 0.7f, 0.45f}, Words{0.12f, 0.36f, 0.72f, 0.9f};
constexpr float LineWidth = 0.006f, LineHeight = 0.002f, FloorHeight = 0.001f, TitleHeight = 0.003f;  // metres
// TitleBefore and LineHeightOfTitle are in metres.
constexpr float TitleSize = 0.6f, TitleBefore = 0.03f, LineHeightOfTitle = 0.08f;  // the first as ElementText counts
constexpr float Lowest = -0.3f, Highest = 1.2f;                                    // of what stands on it

Quaternion FaceUp() { return Quaternion::Around(Right, 90); }

const Own<Material>& Paint() {
  static PerRun<Own<Material>> shared;
  // One material for all stations, so colours must not be written into it; Draw gives each floor
  // its own by overrides.
  if (!shared.Get()) shared = Material::Of("Sprites/Default");
  return shared.Get();
}

}  // namespace

LabStation* LabStation::Of(const LabObject& lab) {
  return lab.Station ? lab.Station->node().Get<LabStation>() : nullptr;
}

void LabStation::OnCreate() {
  // Has to come before Build, which ends by drawing the title and so reads the block of lab_.
  lab_ = node().Get<LabObject>();
  Build();
}

void LabStation::OnShown() { LabRunner::SlowTicks->Listen(this, &LabStation::Gather); }

void LabStation::OnHidden() {
  LabRunner::SlowTicks->Stop(this);
  // Members are set free, or other stations would pass them over in Gather as already taken.
  for (const Ref<LabObject>& member : *members_) {
    if (member) Leave(*member);
  }
  members_->clear();
}

void LabStation::OnLab(LabObject&, const LabChange&) { Draw(); }

// ---- what it is called

// The room's numbers are the same on every device, and rise with each thing that is placed.
int LabStation::Number() const {
  auto number = [](const LabStation& station) {
    const auto* view = station.node().Get<NetView>();
    return view ? view->id() : 0;
  };
  // One more than the number of stations with a lower id: among 12, 30 and 45, station 30 is
  // number 2. If station 12 goes, it becomes number 1.
  const int own = number(*this);
  return 1 + static_cast<int>(
                 std::ranges::count_if(Present(), [&](const LabStation* other) { return number(*other) < own; }));
}

std::string LabStation::Title() const {
  const LabBlock& block = lab_->Block();
  // A custom label that is blank falls back to the number.
  if (block.labelMode == LabBlock::Custom && !Text::IsBlank(block.label.value_or(""))) return *block.label;
  return QueltLoc::Get("lab.station.n", {Number()});
}

std::string LabStation::Claim() const {
  if (!Personal()) return "";
  const std::string words = LabClaims::Words(lab_->Id());
  return words.empty() ? QueltLoc::Get("lab.station.free") : words;
}

// ---- what it looks like

void LabStation::Build() {
  if (outline_) return;  // copied along
  outline_ = node().AddChild("Outline").Add<LineRenderer>([](LineRenderer& line) { line.SetMaterial(Paint()); });
  outline_->node().SetLocalRotation(FaceUp());
  Node& area = node().AddChild("Area");
  area.SetLocalPose({0, FloorHeight, 0}, FaceUp(), One);
  floor_ = area.Add<MeshRenderer>([](MeshRenderer& floor) {
    floor.SetMesh(Mesh::Quad());
    floor.SetMaterial(Paint());
    floor.shadows = Shadows::Off;
  });
  Node& title = node().AddChild("Title");
  title.SetLocalRotation(FaceUp());
  title.Add<GrowsToRead>([](GrowsToRead& grows) { grows.letters = TitleSize / 10; });
  title_ = ElementText::Build(title);
  title_->SetSize(TitleSize);
  title_->SetColor(Words);
  title_->label->SetTags(false);
  ground_ = node().Add<Collider>();
  // Only now, as Draw uses the outline, floor, title and collider made above.
  Draw();
}

void LabStation::Draw() {
  const Color colour = Personal() ? Claimed : ForAll;
  const float width = Width(), depth = Depth(), x = width / 2, z = depth / 2;
  outline_->SetLook({.startWidth = LineWidth,
                     .endWidth = LineWidth,
                     .startColor = colour.WithAlpha(0.85f),
                     .endColor = colour.WithAlpha(0.85f),
                     .closed = true,
                     .inWorld = false,
                     .facesViewer = false});
  // The outline's node is turned face up, so its y runs along the depth and -z points upwards. The
  // line thus lies 0.002 m high, between the floor at 0.001 m and the title at 0.003 m.
  outline_->SetPoints({{-x, -z, -LineHeight}, {x, -z, -LineHeight}, {x, z, -LineHeight}, {-x, z, -LineHeight}});
  floor_->node().SetLocalScale({width, depth, 1});
  Overrides paint;
  paint.Set("_Color", colour.WithAlpha(0.07f));
  floor_->SetOverrides(paint);
  // Centred on the ground, so its upper side is level with the line.
  ground_->SetBox({0, 0, 0}, {width, 2 * LineHeight, depth});
  ShowTitle();
}

// Before the front edge, where no bench hides it. It grows away from the station.
void LabStation::ShowTitle() {
  constexpr float Deepest = 0.4f;  // of the station
  const std::string claim = Claim();
  title_->SetText(claim.empty() ? Title() : Title() + "\n" + claim);
  const float half = LineHeightOfTitle * (claim.empty() ? 0.5f : 1);
  Node& title = *title_->node().parent();
  title.SetLocalPosition({0, TitleHeight, -Depth() / 2 - TitleBefore});
  // The title's node stays at the front edge and the words hang half their height before it.
  // Scaling the node therefore moves only their far side outwards.
  title_->node().SetLocalPosition(Up * -half);
  // Divided by the present scale, so that growth already applied isn't counted again.
  const float wide = title_->Size().x / std::max(title_->node().parent()->worldScale().x, 0.01f);
  // Stops at the station's width or at 0.4 of its depth, whichever comes first. At a depth of 0.6
  // m one line may grow to 0.24 / 0.08 = 3 times its size, and two lines to 1.5 times.
  title.Get<GrowsToRead>()->most = std::min(Width() / std::max(wide, 0.01f), Deepest * Depth() / (2 * half));
}

// ---- who stands on it

bool LabStation::Area::Holds(Vector3 place) const {
  const Vector3 at = back.Point(place);
  // Tested in the station's own space, so that a turned station works the same way. Things may be
  // a little below it or up to 1.2 m above.
  return std::abs(at.x) <= width / 2 && std::abs(at.z) <= depth / 2 && at.y > Lowest && at.y < Highest;
}

LabStation::Area LabStation::OwnArea() const { return {node().world().Inverse(), Width(), Depth()}; }

bool LabStation::IsHomeOf(const LabObject& lab) const {
  // Only something that has been moved counts here, by the place where it was set up and not where
  // it is now.
  const auto* pose = lab.node().Get<QueltNetworkTransform>();
  return pose && pose->IsDisplaced() && lab.kind != KindId && OwnArea().Holds(pose->AuthoredPose().Position);
}

void LabStation::Leave(LabObject& member) {
  // Another station may have taken it by now, and that must stay.
  if (member.Station == lab_) member.Station = nullptr;
}

void LabStation::Gather() {
  const Area area = OwnArea();
  // Leavers go first, with their Station cleared, so that another station can take them in.
  std::erase_if(*members_, [&](const Ref<LabObject>& member) {
    if (member && member->Station == lab_ && area.Holds(member->node().position())) return false;
    if (member) Leave(*member);
    return true;
  });
  for (LabObject* other : LabObject::Present()) {
    // Whoever has a station keeps it while it stands there, so where two areas overlap the first
    // to gather it wins. Stations don't stand on one another.
    if (other->Station || other->kind == KindId || !area.Holds(other->node().position())) continue;
    other->Station = lab_;
    members_->emplace_back(*other);
  }
  // Renewed on every tick, as the claim or the numbers of other stations may have changed.
  ShowTitle();
}

// ---- what one does with it

void LabStation::Used() { LabShuffle::Ask(*this); }

std::vector<LabObject*> LabStation::ToReset() const {
  std::vector<LabObject*> things;
  for (LabObject* lab : LabObject::Present()) {
    // What stands here now, even if it came from elsewhere, and what belongs here but was carried
    // off.
    if (lab->Station == lab_ || IsHomeOf(*lab)) things.push_back(lab);
  }
  // The station goes in too, so that its own state is reset along with its things.
  things.push_back(lab_.Get());
  return things;
}

void LabStation::RequestReset() {
  if (!LabReset::MayReset(*lab_)) return UI::PlayNotice::ShowKey("lab.toast.notAllowed");
  const std::vector<LabObject*> things = ToReset();
  // The answer comes later, so the objects are kept as Refs. The notice of success appears only if
  // the deed was carried out.
  LabReset::Ask(things, {this, [things = std::vector<Ref<LabObject>>(things.begin(), things.end())] {
                           LabReset::BringHome(things);
                           UI::PlayNotice::ShowKey("lab.toast.stationReset", UI::ToastKind::Success);
                         }});
}

}  // namespace Quelt::Interactables
