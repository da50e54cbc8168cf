/*
 * Ties a flat face in the scene to a stroke history, a key in the room and a picture. Strokes
 * drawn here go into the history first and then out through `WhiteboardNet`; what the room tells
 * comes in through the `Remote...` methods and changes the same history. Both ways end in
 * `Changed`, which marks the board dirty, and `Paint` later brings the picture up to date and puts
 * it on the face. The room can reach a board only once `TryKey` has found its key and registered
 * it. Everything about places on the board derives from `Frame` and `FaceBounds`, so moving or
 * stretching the node needs no bookkeeping.
 */
#include "app/classroom/boards/QueltWhiteboard.h"

#include "app/classroom/boards/BoardPicture.h"
#include "app/classroom/boards/DeletedBoards.h"
#include "app/classroom/boards/WhiteboardDesk.h"
#include "app/classroom/boards/WhiteboardNet.h"
#include "app/classroom/boards/WhiteboardPainter.h"
#include "app/classroom/boards/WhiteboardPenTray.h"
#include "app/classroom/boards/WhiteboardSystem.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/DrawingFace.h"
#include "base/data/Hash.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "rooms/wire/Drawing.h"

namespace Quelt::Whiteboard {

namespace {

// In pixels along the longer side. `Paint` lowers them further where the device allows only
// smaller textures.
constexpr int LongestSide = 2048, LongestOnSmallDevices = 1024;

}  // namespace

// Defined here, where `BoardPicture` is a complete type: the header only declares it, and the
// `unique_ptr` in `picture_` must see all of it to destroy it.
QueltWhiteboard::QueltWhiteboard() = default;
QueltWhiteboard::QueltWhiteboard(const QueltWhiteboard& other) = default;
QueltWhiteboard::~QueltWhiteboard() = default;

// The quad and its collider are one unit wide and high, and the node's scale makes them `size`.
// Depth keeps a scale of 1, so the collider stays 0.01 thick however large the board is.
QueltWhiteboard& QueltWhiteboard::Build(Node& parent, Vector2 size) {
  Node& face = parent.AddChild("Whiteboard");
  face.SetLocalScale({size.x, size.y, 1});
  Own<Material> white = Make<Material>(Shader::Lit(), "Whiteboard");
  white->Set("_Smoothness", 0.6f);
  // In the shade it is still whiter than what stands around it.
  white->SetKeyword("_EMISSION", true);
  white->Set("_EmissionColor", Color{0.42f, 0.42f, 0.42f, 1});
  MeshRenderer& shown = face.Add<MeshRenderer>([&](MeshRenderer& made) {
    made.SetMesh(Mesh::Quad());
    made.SetMaterial(white);
    made.shadows = Shadows::Off;
  });
  face.Add<Collider>([](Collider& made) { made.SetBox({}, {1, 1, 0.01f}); });
  return face.Add<QueltWhiteboard>([&](QueltWhiteboard& made) { made.surface = shown; });
}

// ---- its life

void QueltWhiteboard::OnCreate() {
  // Without a given surface it takes its own renderer, then the first one below whose mesh is
  // named "Quad". It may still find none: then `IsSeen` is false and `Paint` makes no picture.
  if (!surface) {
    surface = node().Get<MeshRenderer>();
    for (MeshRenderer* below : node().AllBelow<MeshRenderer>()) {
      if (!surface && below->mesh() && below->mesh()->name == "Quad") surface = below;
    }
  }
  // It must be in the list before `BoardsChanged`, since the desk reads the list to decide whether
  // it is needed.
  All->push_back(this);
  float across, up;
  Proportions(across, up);
  history_->SetSides(across, up);
  if (surface && !surface->node().Get<WhiteboardClickTarget>())
    surface->node().Add<WhiteboardClickTarget>([this](WhiteboardClickTarget& made) { made.board = *this; });
  if (surface) surface->node().Need<DrawingFace>();
  WhiteboardDesk::BoardsChanged();
}

void QueltWhiteboard::OnStart() {
  // A network view may not have its id yet. The system then keeps the board waiting, and until it
  // has a key, nothing is registered.
  if (!TryKey(false)) WhiteboardSystem::WaitForKey(*this);
  if (headsetTray && DeviceManager::IsHeadset()) WhiteboardPenTray::Build(*this);
}

void QueltWhiteboard::OnDestroy() {
  // Off the list first: `BoardsChanged` makes the desk leave a board that it no longer finds
  // there.
  std::erase(All.Get(), this);
  WhiteboardDesk::BoardsChanged();
  if (!*keyed_) return;
  // Its strokes go with it only where somebody here has deleted it.
  const auto* element = node().Above<RuntimeMadeObject>();
  if (element && element->beingDeleted) WhiteboardNet::Forget(Key());
  WhiteboardNet::Unregister(*this);
}

// Names and indices from the node up to the top, after the scene's name: "Hall/Board#2/Wall#0" for
// a board below a wall. Devices agree on the key only if their scenes agree in all of these, so
// renaming or reordering a parent changes it. The top bit makes the key negative, which keeps it
// apart from keys made of positive view ids.
int32_t QueltWhiteboard::PathKey() const {
  std::string path = node().scene().name;
  for (const Node* at = &node(); at; at = at->parent()) path += "/" + at->name + "#" + std::to_string(at->index());
  return static_cast<int32_t>(Hash::OfText(path) | 0x80000000u);
}

// With `settle`, a view that still has no id is given up and the path serves instead. Calling it
// again is harmless: the same key changes nothing, and a new one moves the registration.
bool QueltWhiteboard::TryKey(bool settle) {
  view_ = node().Above<NetView>();
  if (view_ && !view_->id()) {
    if (!settle) return false;
    view_ = nullptr;
  }
  int32_t key = 0;
  if (view_) {
    const std::vector<QueltWhiteboard*> beside = view_->node().AllBelow<QueltWhiteboard>();
    const auto own = std::ranges::find(beside, this);
    const int place = own == beside.end() ? 0 : static_cast<int>(own - beside.begin());
    // The third board below view 5 gets 5 * `BoardsOfAView` + 2. The place is capped so that a key
    // can't run into the range of the next view.
    key = std::min(place, Drawing::BoardsOfAView - 1) + view_->id() * Drawing::BoardsOfAView;
  } else {
    key = PathKey();
  }
  if (*keyed_ && *key_ == key) return true;
  // While `Key()` still answers the old number.
  if (*keyed_) WhiteboardNet::Unregister(*this);
  key_ = key;
  keyed_ = true;
  WhiteboardNet::Register(*this);
  // Only after registering, because what is given back has to reach the room as well.
  DeletedBoards::GiveBack(*this);
  return true;
}

RenderTarget* QueltWhiteboard::Texture() const { return *picture_ ? (*picture_)->target().Get() : nullptr; }
Node& QueltWhiteboard::Face() const { return surface ? surface->node() : node(); }

bool QueltWhiteboard::IsSeen() const {
  if (!ActiveAndEnabled() || !surface || !surface->ActiveAndEnabled()) return false;
  const auto* face = surface->node().Get<DrawingFace>();
  return !face || !face->IsCovered();
}

std::optional<Readable::Words> QueltWhiteboard::ToRead() const {
  constexpr float Lines = 10;  // by hand, one writes large
  if (!IsSeen() || history_->IsEmpty()) return std::nullopt;
  // The corners go round from the lower left by way of the upper left.
  return Words{{ToWorld({0, 0}), ToWorld({0, 1}), ToWorld({1, 1}), ToWorld({1, 0})}, Lines};
}

// ---- places on it

Bounds QueltWhiteboard::FaceBounds() const {
  const Own<Mesh> mesh = surface ? surface->mesh() : nullptr;
  // Without a mesh, it counts as a unit quad around the node's origin.
  return mesh ? mesh->bounds : Bounds{{-0.5f, -0.5f, 0}, {0.5f, 0.5f, 0}};
}

QueltWhiteboard::Edges QueltWhiteboard::Frame() const {
  const Bounds face = FaceBounds();
  const Matrix4& world = Face().world();
  const float z = (face.min.z + face.max.z) / 2;
  Edges edges;
  edges.corner = world.Point({face.min.x, face.min.y, z});
  edges.across = world.Point({face.max.x, face.min.y, z}) - edges.corner;
  edges.up = world.Point({face.min.x, face.max.y, z}) - edges.corner;
  // Up times across points to where z falls, the side one draws from: for 2 by 1.2 metres
  // unturned, (0, 1.2, 0) x (2, 0, 0) = (0, 0, -2.4). A face squashed to nothing has no direction
  // to normalise, so `facing` keeps its default.
  const Vector3 facing = Cross(edges.up, edges.across);
  if (facing.Length() > 0.00001f) edges.facing = facing.Unit();
  return edges;
}

// Drops the depth and doesn't clamp, so places beside the board come out below 0 or above 1. On a
// unit quad, local x = 0.25 gives (0.25 + 0.5) / 1 = 0.75.
Vector2 QueltWhiteboard::ToBoard(Vector3 world) const {
  const Bounds face = FaceBounds();
  const Vector3 local = Face().world().Inverse().Point(world), size = face.max - face.min;
  return {size.x > 0.000001f ? (local.x - face.min.x) / size.x : 0,
          size.y > 0.000001f ? (local.y - face.min.y) / size.y : 0};
}

Vector3 QueltWhiteboard::ToWorld(Vector2 onBoard) const {
  const Edges edges = Frame();
  return edges.corner + edges.across * onBoard.x + edges.up * onBoard.y;
}

float QueltWhiteboard::Distance(Vector3 world) const {
  const Edges edges = Frame();
  return Dot(world - edges.corner, edges.facing);
}

std::optional<Vector2> QueltWhiteboard::Raycast(const Ray& ray, float* distance) const {
  const Edges edges = Frame();
  const Vector3 direction = ray.direction.Unit();
  const float into = Dot(direction, edges.facing);
  // Only rays that run against `facing` count; those from behind or along the face would divide by
  // something near zero or hit the back.
  if (into > -0.0001f) return {};
  // Two metres straight before the board, this is -2 / -1 = 2.
  const float length = Dot(edges.corner - ray.origin, edges.facing) / into;
  if (length < 0) return {};
  const Vector2 onBoard = ToBoard(ray.origin + direction * length);
  // Set as soon as the ray meets the board's plane, even if that is beyond the edges and the
  // answer is empty.
  if (distance) *distance = length;
  return Inside(onBoard) ? std::optional(onBoard) : std::nullopt;
}

bool QueltWhiteboard::Inside(Vector2 onBoard, float margin) {
  return onBoard.x >= -margin && onBoard.x <= 1 + margin && onBoard.y >= -margin && onBoard.y <= 1 + margin;
}

Vector3 QueltWhiteboard::Nearest(Vector3 world) const {
  const Vector2 onBoard = ToBoard(world);
  return ToWorld({Clamp01(onBoard.x), Clamp01(onBoard.y)});
}

Vector2 QueltWhiteboard::Size() const {
  const Edges edges = Frame();
  return {edges.across.Length(), edges.up.Length()};
}

uint16_t QueltWhiteboard::WidthFor(float metres) const {
  const Vector2 size = Size();
  const double side = std::max({size.x, size.y, 0.01f});
  return static_cast<uint16_t>(
      std::clamp(std::nearbyint(metres / side * WhiteboardStroke::Full), 1.0, WhiteboardStroke::Full));
}

void QueltWhiteboard::Proportions(float& across, float& up) const {
  const Vector2 size = Size();
  const float side = std::max({size.x, size.y, 0.01f});
  // 2 by 1.2 metres become 1 and 0.6.
  across = size.x / side;
  up = size.y / side;
}

// ---- the person here draws

void QueltWhiteboard::BeginLocal(const Own<WhiteboardStroke>& stroke) {
  history_->BeginLocal(stroke);
  if (*picture_) (*picture_)->Grow(stroke, false, 0);
  Changed();
}

void QueltWhiteboard::GrewLocal(const WhiteboardStroke&) { Changed(); }

void QueltWhiteboard::CommitLocal(const Own<WhiteboardStroke>& stroke) {
  if (!history_->Open().contains(stroke->Key())) return;  // it was begun in another room
  // Into the history before it is sent, and `Drawn` comes last, so that listeners find the stroke
  // already there.
  history_->CommitLocal(stroke, WhiteboardNet::Online(*this));
  WhiteboardNet::SendStroke(*this, *stroke);
  Changed();
  Drawn.Get()(*this);
}

bool QueltWhiteboard::UndoMine() {
  // The person here may have drawn under more than one number, so all of their own are searched.
  const auto last = history_->LastGroupOf(WhiteboardNet::OwnNumbers());
  if (!last) return false;
  Again(history_->UndoLocal(last->author, last->number, WhiteboardNet::Online(*this)));
  WhiteboardNet::SendUndo(*this, last->author, last->number);
  return true;
}

bool QueltWhiteboard::ClearForEveryone() {
  if (MayClear.Get() && !MayClear.Get()(*this, nullptr)) return false;
  // If the request is passed on, nothing is cleared here yet, though the answer is true.
  if (WhiteboardNet::AskToClear(*this)) return true;
  Again(history_->ClearLocal(WhiteboardNet::Online(*this)));
  WhiteboardNet::SendClear(*this);
  return true;
}

void QueltWhiteboard::Restore(const std::vector<Own<WhiteboardStroke>>& strokes) {
  // Sent stroke by stroke like fresh ones, but without raising `Drawn`, and with one redraw at the
  // end.
  for (const Own<WhiteboardStroke>& stroke : strokes) {
    history_->CommitLocal(stroke, WhiteboardNet::Online(*this));
    WhiteboardNet::SendStroke(*this, *stroke);
  }
  RedrawAll();
}

// ---- the room tells

void QueltWhiteboard::RemoteStroke(const Own<WhiteboardStroke>& stroke) {
  const WhiteboardHistory::Taken taken = history_->CommitRemote(stroke);
  if (*picture_ && taken.isNew) {
    // A line already growing in the picture is grown to its end. If something else must be redrawn
    // too, or it isn't growing, it is added whole.
    if (taken.again.Empty() && (*picture_)->IsGrowing(stroke->Key())) {
      (*picture_)->Grow(stroke, true, Clock::RealTime());
    } else {
      (*picture_)->Add(stroke);
    }
  }
  Again(taken.again);
}

void QueltWhiteboard::RemoteLive(int32_t author, const WhiteboardLiveHeader& header,
                                 const std::vector<uint32_t>& points) {
  const Own<WhiteboardStroke> grown = history_->ApplyLive(author, header, points);
  // The history had nothing to grow from this message.
  if (!grown) return;
  if (*picture_) (*picture_)->Grow(grown, true, Clock::RealTime());
  Changed();
}

void QueltWhiteboard::RemoteUndo(int32_t author, int32_t group) {
  Again(history_->RemoveGroup(author, group, std::ranges::count(WhiteboardNet::OwnNumbers(), author) > 0));
}

void QueltWhiteboard::RemoteClear(int32_t by) { Again(history_->ClearCommitted(by == WhiteboardNet::LocalActor())); }

void QueltWhiteboard::RemoteCancel(int32_t author, int32_t id) { Again(history_->Cancel(author, id)); }
void QueltWhiteboard::PlayerLeft(int32_t actor) { Again(history_->DropOpenOf(actor)); }
void QueltWhiteboard::EndReplay() { Again(history_->EndReplay(WhiteboardNet::LocalActor())); }
void QueltWhiteboard::Adopt(const WhiteboardHistory& earlier) { Again(history_->Adopt(earlier)); }

void QueltWhiteboard::JoinedAnew() {
  // Asked before `Reset`, which would make every board look empty.
  const bool empty = history_->IsEmpty();
  history_->Reset();  // an empty one may still wait for a room to tell what was cleared
  if (!empty) RedrawAll();
}

// ---- its picture

void QueltWhiteboard::Changed() { WhiteboardSystem::MarkDirty(*this); }

// Without a picture, marking it dirty is enough: `Paint` draws everything when it makes one.
void QueltWhiteboard::Again(const Area& area) {
  if (*picture_) (*picture_)->Again(area);
  Changed();
}

void QueltWhiteboard::RedrawAll() {
  redrawAll_ = true;
  Changed();
}

// Until something is drawn on it, the face keeps its own look.
bool QueltWhiteboard::Paint() {
  std::vector<Own<WhiteboardStroke>> background;
  const bool all = *redrawAll_ || !*picture_;
  if (all && Background.Get()) background = Background.Get()(*this);
  if (!*picture_) {
    // Leaves `redrawAll_` as it is, so the request outlasts the frames in which nothing can be
    // painted.
    if (!surface || (history_->IsEmpty() && background.empty()) || !WhiteboardPainter::Ready()) return false;
    const bool small = DeviceManager::IsMobile() || DeviceManager::IsHeadset();
    const int longest = std::min(small ? LongestOnSmallDevices : LongestSide, Device::Capabilities().textureSize);
    float across, up;  // its maker may have stretched it since it was built
    Proportions(across, up);
    // History and picture must start from the same proportions.
    history_->SetSides(across, up);
    picture_ = std::make_unique<BoardPicture>(Size(), longest, *history_);
  }
  if (all) (*picture_)->AgainAll(background);
  redrawAll_ = false;
  const bool growing = (*picture_)->Paint(Clock::RealTime());
  Show();
  return growing;
}

// Others may have given the face another look since.
void QueltWhiteboard::Show() {
  // Nothing to do while the face still wears the copy made here. Otherwise its present material is
  // copied, so that other faces sharing it keep their look.
  if (!surface || !surface->material() || (*shownWith_ && surface->material() == shownWith_->Get())) return;
  shownWith_ = surface->material()->Copy();
  (*shownWith_)->SetPicture((*picture_)->target());
  (*shownWith_)->Set("_EmissionMap", Own<::Texture>((*picture_)->target()));
  (*shownWith_)->SetTiling("_BaseMap", {1, 1}, {});
  (*shownWith_)->SetColor({1, 1, 1, 1});
  surface->SetMaterial(*shownWith_);
}

}  // namespace Quelt::Whiteboard
