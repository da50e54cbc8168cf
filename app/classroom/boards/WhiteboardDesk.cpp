/*
 * Lets somebody with a mouse or a touch screen draw on one board at a time. `Available` picks the
 * best board in reach and puts a prompt on it; using the prompt, or pressing the board, leads to
 * `Enter`. From then on `OnFrame` checks each frame whether one may go on, reads the keys and then
 * the pointer, and hands points to `writer_`. `Exit` undoes what `Enter` set up and may be called
 * at any time. In a headset nobody enters; pressing a board there only shows a hint.
 */
#include "app/classroom/boards/WhiteboardDesk.h"

#include "app/activity/items/QueltBag.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/blocks/workspace/picking/ObjectPickerMode.h"
#include "app/classroom/boards/BeforeBoard.h"
#include "app/classroom/boards/WhiteboardNet.h"
#include "app/classroom/boards/WhiteboardToolbar.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/surroundings/Surroundings.h"
#include "engine/input/Fingers.h"
#include "engine/input/Keyboard.h"
#include "engine/input/PointerWay.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"

using namespace Quelt::UI;

namespace Quelt::Whiteboard {

namespace {

// The first keeps a board from being entered again just after leaving, the second spaces out the
// hint in a headset.
constexpr double ReentryPause = 0.35, HintPause = 8;  // seconds
constexpr float LeastBefore = 0.02f;                  // metres before a board, from where one can draw on it
// Metres on the board, whatever its size.
constexpr float Narrowest = 0.002f, Widest = 0.05f, WidestEraser = 0.03f;
PerRun<double> nextHint{0.0};

// The thing that the board is a part of.
Node& RootOf(const QueltWhiteboard& board) {
  // A building comes before an element. What lies below this node hides neither the prompt nor the
  // pointer from the board.
  if (const auto* building = board.node().Above<Surroundings>()) return building->node();
  const auto* element = board.node().Above<RuntimeMadeObject>();
  return element ? element->node() : board.node();
}

PlayerNetworkSetup* Me() { return PlayerNetworkSetup::Instance.Get(); }

std::string HowToDraw() {
  return QueltLoc::Get(DeviceManager::IsMobile() ? "whiteboard.toast.touch" : "whiteboard.toast.mouse");
}

float Angle(Vector3 a, Vector3 b) {
  // Vectors without length have no direction. The clamp keeps rounding, such as 1.0000001, from
  // making `acos` answer NaN.
  if (a.Length() < 1e-6f || b.Length() < 1e-6f) return 0;
  return std::acos(std::clamp(Dot(a.Unit(), b.Unit()), -1.0f, 1.0f)) * ToDegrees;
}

}  // namespace

// The desk is made with the first board and then stays; without boards only its prompt is switched
// off. If the board being drawn on has left the list, the desk leaves it too.
void WhiteboardDesk::BoardsChanged() {
  const bool any = !QueltWhiteboard::All->empty() && !DeviceManager::IsHeadset();
  if (any && !Instance) Scenes::Kept().Add("QueltWhiteboardDesk").Add<WhiteboardDesk>();
  if (!Instance) return;
  Instance->prompt_->SetEnabled(any);
  if (Instance->active_ && std::ranges::count(*QueltWhiteboard::All, Instance->active_.Get()) == 0) Instance->Exit();
}

void WhiteboardDesk::OnCreate() {
  Instance = this;
  spot_ = node().AddChild("WhiteboardPromptSpot");
  before_ = node().Add<BeforeBoard>();
  prompt_ = node().Add<QueltInteractable>([this](QueltInteractable& prompt) {
    prompt.promptKey = "whiteboard.prompt.draw";
    prompt.icon = "draw";
    prompt.distance = 1000;  // whether it is near enough is decided here
    prompt.anchor = spot_;
    prompt.height = 0;
    prompt.yields = 15;  // a board is wide: who goes to a button beside it has long been before the board
    prompt.highlight = false;
    prompt.useWithOf = {this, [](std::string& with) { with = QueltInteractable::UsePrompt; }};
    prompt.targetArea = {this, [this](Bounds& area) {
                           // While drawing, the area is that of the active board, otherwise of the
                           // aimed one. Without a surface it is a box of side 1 around the
                           // prompt's spot.
                           const QueltWhiteboard* about = active_ ? active_.Get() : aimed_.Get();
                           area = about && about->surface
                                      ? about->surface->WorldBounds()
                                      : Bounds{spot_->position() - One / 2, spot_->position() + One / 2};
                         }};
    prompt.available = {this, &WhiteboardDesk::Available};
  });
  prompt_->Interacted.Listen(this, [this] {
    // `aimed_` is what `Available` chose last.
    if (aimed_ && !active_) Enter(*aimed_);
  });
  Rest();
}

void WhiteboardDesk::OnDestroy() { Exit(); }

// ---- choosing a board

bool WhiteboardDesk::CanStart() {
  // Also vouches for `Me()` and the eye, which `Chest`, `InReach` and `Best` use without asking.
  // Call it before them.
  return !DeviceManager::IsHeadset() && Instance && Clock::RealTime() >= Instance->quietUntil_ && Me() &&
         QueltViewer::Eye() && !EditMode::IsOn() && !QueltEditPresenter::IsEditing() && !QueltWorldClicks::Blocked() &&
         !*QueltLoadingCover::IsShowing && !QueltPopup::IsOpen() && !QueltFlatGrab::Held() && !(*HandsBusy)() &&
         !ObjectPickerMode::IsPicking();
}

Vector3 WhiteboardDesk::Chest() { return Me()->node().position() + Up * ChestHeight; }

bool WhiteboardDesk::InReach(const QueltWhiteboard& board) {
  const Vector3 chest = Chest();
  // Behind the board the distance is negative, so only those in front are in reach.
  return board.Distance(chest) > LeastBefore && ::Distance(chest, board.Nearest(chest)) <= Reach;
}

// The nearest; one that is looked at comes first.
QueltWhiteboard* WhiteboardDesk::Best() {
  // The score is metres plus a tenth for each degree one looks past the board; the lowest wins. A
  // board 2 metres away that is looked at scores 2, while one at 1 metre but 15 degrees aside
  // scores 1 + 1.5 = 2.5, if `AimAngle` admits it at all.
  constexpr float PerDegree = 0.1f, Nearest = 0.5f;
  const Node& eye = *QueltViewer::Eye();
  const Vector3 chest = Chest(), from = eye.position(), forward = eye.forward();
  QueltWhiteboard* best = nullptr;
  float lowest = std::numeric_limits<float>::max();
  for (QueltWhiteboard* board : *QueltWhiteboard::All) {
    if (!board->IsSeen() || !InReach(*board)) continue;
    const float away = ::Distance(chest, board->Nearest(chest));
    float score = away;
    if (!board->Raycast({from, forward})) {
      // Measured to the part of the board nearest to the line of sight, not to its middle, so that
      // a wide board isn't judged by a far centre.
      const float angle = Angle(forward, board->Nearest(from + forward * std::max(away, Nearest)) - from);
      if (angle > AimAngle) continue;
      score += angle * PerDegree;
    }
    // On a tie, the board that came first stays.
    if (score >= lowest) continue;
    lowest = score;
    best = board;
  }
  return best;
}

void WhiteboardDesk::Available(bool& may) {
  // Every early return below leaves it at no.
  may = false;
  // The same key puts what one holds where it belongs.
  const bool putsAway = Creator::QueltBag::Hand() && Creator::QueltDropSpot::InReach();
  // Choosing happens here, as the prompt asks: `aimed_` stays set for the handler that enters.
  aimed_ = !active_ && !putsAway && CanStart() ? Best() : nullptr;
  if (!aimed_) return;
  prompt_->target = aimed_->Face();
  prompt_->sightIgnore = RootOf(*aimed_);  // its frame and legs, and a tray with pens
  spot_->SetPosition(PromptSpot(*aimed_));
  may = true;
}

Vector3 WhiteboardDesk::PromptSpot(const QueltWhiteboard& board) const {
  constexpr float Before = 0.3f, Above = 0.12f;  // metres; it doesn't hide what is drawn there
  // Level with where one stands, but a tenth of the width away from either side: beyond the right
  // edge, the nearest place is 1 and becomes 0.9.
  const float along = std::clamp(board.ToBoard(board.Nearest(Chest())).x, 0.1f, 0.9f);
  return board.ToWorld({along, 1}) + board.Frame().facing * Before + Up * Above;
}

void WhiteboardDesk::Pressed(QueltWhiteboard& board) {
  if (!board.IsSeen()) return;
  if (DeviceManager::IsHeadset()) {
    if (Clock::RealTime() < nextHint.Get() || QueltWorldClicks::Blocked()) return;
    nextHint = Clock::RealTime() + HintPause;
    return PlayNotice::ShowKey("whiteboard.toast.takePen", ToastKind::Info, 5);
  }
  if (!Instance || Instance->active_ || !CanStart() || !InReach(board)) return;
  const std::span<const PointerWay::Step> way =
      DeviceManager::IsMobile() ? PointerWay::OfFingers() : PointerWay::OfMouse();
  // With a free cursor, a press on a button that lies over the board belongs to the button.
  if (!way.empty() && QueltPointerMode::IsCursorFree() && Instance->OverInterface(way.back().place)) return;
  Instance->Enter(board);
}

// ---- drawing

void WhiteboardDesk::Enter(QueltWhiteboard& board) {
  if (active_ == &board) return;
  // Ends the line on an earlier board and releases its holds before the new one takes over.
  Exit();
  active_ = board;
  activeRoot_ = RootOf(board);
  // A mouse that always points needs no holding, and can still turn the view.
  if (!QueltPointerMode::FreeCursor()) QueltPointerMode::Hold(this);
  onBoard_ = false;  // what is pressed now brought one here
  // Made once, then only shown and hidden.
  if (!toolbar_) toolbar_ = WhiteboardToolbar::Create(*this);
  toolbar_->Show(true);
  before_->Watch(&board);
  PlayNotice::Show(HowToDraw(), ToastKind::Info, 5);
  Wake();
}

void WhiteboardDesk::Exit() {
  // The line is ended before the board is let go.
  writer_.Lift();
  // Either reference tells that one was drawing, even if the other is already gone. Otherwise
  // neither the pause nor the toast is touched, so an idle call costs nothing.
  const bool drew = bool(activeRoot_) || active_;
  active_ = nullptr;
  activeRoot_ = nullptr;
  QueltPointerMode::Drop(this);
  if (before_) before_->Watch(nullptr);
  if (toolbar_) toolbar_->Show(false);
  if (drew) {
    quietUntil_ = Clock::RealTime() + ReentryPause;
    QueltToasts::Dismiss(HowToDraw());
  }
  Rest();
}

bool WhiteboardDesk::HasPointer() { return Drawing() && !Instance->lookingAround_; }

// `HasPointer` is among the things that cover the world. Were it not silenced by `lookingAround_`
// here, the desk would find itself covered by its own drawing and leave.
bool WhiteboardDesk::MayGoOn() {
  // The question whether to clear the board covers the room as well.
  lookingAround_ = true;
  const bool covered = QueltWorldClicks::Blocked() && !QueltPopup::IsOpen();
  lookingAround_ = false;
  // `active_` and `Me()` are tested before the distance, which needs both.
  return active_ && active_->IsSeen() && !DeviceManager::IsHeadset() && !EditMode::IsOn() &&
         !QueltEditPresenter::IsEditing() && !covered && !*QueltLoadingCover::IsShowing && Me() &&
         ::Distance(Chest(), active_->Nearest(Chest())) <= LeaveAt;
}

void WhiteboardDesk::OnFrame() {
  if (!MayGoOn()) return Exit();
  // Once a key has led out, there is no board left for the pointer.
  if (!ReadKeys()) ReadPointer();
  writer_.Tick();
}

// Answers whether one has left.
bool WhiteboardDesk::ReadKeys() {
  if (Editing::EditTypingFocus::Active() || QueltPopup::IsOpen()) return false;
  for (Key key : {Key::E, Key::Escape}) {
    if (!Keyboard::WentDown(key)) continue;
    // Taken, so that the E that leaves isn't also read as the E that uses something.
    Keyboard::Take(key);
    Exit();
    return true;
  }
  if ((Keyboard::Control() || Keyboard::Meta()) && Keyboard::WentDown("z", Key::Z)) Undo();
  return false;
}

void WhiteboardDesk::ReadPointer() {
  const std::span<const PointerWay::Step> way =
      DeviceManager::IsMobile() ? PointerWay::OfFingers() : PointerWay::OfMouse();
  if (QueltPopup::IsOpen()) {
    // The line ends with the question, and drawing takes a new press after it.
    writer_.Lift();
    onBoard_ = false;
    return;
  }
  for (const PointerWay::Step& step : way) {
    // A new press takes over if nothing draws, or if the finger that does has hardly moved.
    // Presses on the interface never start a line.
    if (step.began && (!onBoard_ || Rests()) && !OverInterface(step.place)) {
      writer_.Lift();
      finger_ = step.finger;
      onBoard_ = true;
    }
    if (step.finger != finger_) continue;
    // Once lifted, it stays off until another press begins. That is also why the press that led to
    // `Enter` draws nothing.
    onBoard_ = onBoard_ && step.pressed;
    if (onBoard_) {
      Draw(step.place);
    } else {
      writer_.Lift();
    }
  }
}

// Whoever holds a tablet with a thumb on its glass draws with another finger.
bool WhiteboardDesk::Rests() const {
  const Finger* finger = Fingers::Find(finger_);
  return finger && (finger->position - finger->start).Length() < Screen::Slip();
}

// A line that leaves the board ends there, and another one begins where the pointer comes back.
void WhiteboardDesk::Draw(Vector2 pixel) {
  const std::optional<Vector2> onBoard = Aim(pixel);
  if (!onBoard) return writer_.Lift();
  // Ink, width and eraser are read only as a line begins.
  if (!writer_.Down()) writer_.Begin(*active_, Inks[static_cast<size_t>(ink)].ink, LineWidth(), erasing);
  writer_.Add(*onBoard);
}

bool WhiteboardDesk::OverInterface(Vector2 pixel) const {
  std::vector<Hit> hits;
  Hits::All(pixel, hits);
  // Canvases that stand in the world don't count, nor does the toolbar's catcher, which would
  // otherwise swallow every stroke. A hit without a canvas does count.
  return std::ranges::any_of(hits, [&](const Hit& hit) {
    if (toolbar_ && toolbar_->IsCatcher(*hit.node)) return false;
    const Canvas* canvas = Canvas::Of(*hit.node);
    return !canvas || canvas->Root().kind() != Canvas::Kind::World;
  });
}

// The point at which the pointer meets the board, unless a thing stands before it. People don't count.
std::optional<Vector2> WhiteboardDesk::Aim(Vector2 pixel) const {
  constexpr float Short = 0.03f;
  const Camera* camera = QueltViewer::Camera();
  if (!camera) return {};
  const Ray ray = camera->Through(pixel);
  float distance = 0;
  const std::optional<Vector2> onBoard = active_->Raycast(ray, &distance);
  // The cast ends 3 centimetres before the board, so that what lies flat on it doesn't cover it.
  // Closer than that, there is nothing left to cast through.
  if (!onBoard || distance <= Short) return onBoard;
  std::array<Physics::Hit, 16> hits;
  const size_t count = Physics::CastAll({ray.origin, ray.direction.Unit()}, hits, distance - Short,
                                        {.layers = Physics::Filter::Usual, .triggers = Physics::Filter::Pass});
  const bool covered = std::ranges::any_of(std::span(hits).first(count), [&](const Physics::Hit& hit) {
    const Node& thing = hit.collider->node();
    // The board's own frame and legs, its face, players and whatever clicks pass through leave the
    // view free.
    return !(activeRoot_ && thing.IsBelow(*activeRoot_)) && !thing.IsBelow(active_->Face()) &&
           !thing.Above<PlayerNetworkSetup>() && !QueltWorldClicks::Passes(*hit.collider);
  });
  return covered ? std::nullopt : onBoard;
}

uint16_t WhiteboardDesk::LineWidth() const {
  const Vector2 size = active_->Size();
  // A share of the shorter side. On 2 by 1.2 metres, a share of 0.01 gives 0.012 metres, and an
  // eraser of 4 * 0.012 = 0.048. With 0.005 the eraser would be 0.024 and is raised to 0.03.
  const float metres =
      std::clamp(std::max(std::min(size.x, size.y), 0.1f) * Widths[static_cast<size_t>(width)], Narrowest, Widest);
  return active_->WidthFor(erasing ? std::max(4 * metres, WidestEraser) : metres);
}

// ---- the toolbar

void WhiteboardDesk::Chosen() {
  // A running line keeps what it began with, so it ends here and the next one takes the new
  // choice.
  writer_.Lift();
  if (toolbar_) toolbar_->Refresh();
}

void WhiteboardDesk::PickInk(int index) {
  // Choosing an ink puts the eraser away; choosing a width doesn't.
  erasing = false;
  ink = std::clamp(index, 0, static_cast<int>(Inks.size()) - 1);
  Chosen();
}

void WhiteboardDesk::PickWidth(int index) {
  width = std::clamp(index, 0, static_cast<int>(Widths.size()) - 1);
  Chosen();
}

void WhiteboardDesk::ToggleEraser() {
  erasing = !erasing;
  Chosen();
}

void WhiteboardDesk::Undo() {
  // Undo takes back what the history holds, so the line in hand is ended first.
  writer_.Lift();
  if (active_) UndoOn(*active_);
}

void WhiteboardDesk::UndoOn(QueltWhiteboard& board) {
  if (!board.UndoMine()) PlayNotice::ShowKey("whiteboard.nothingToUndo");
}

void WhiteboardDesk::Clear() {
  writer_.Lift();
  if (active_) AskClear(active_);
}

// Nobody waits for the answer; the task runs on by itself.
void WhiteboardDesk::AskClear(Ref<QueltWhiteboard> board) { AskToClear(board).Forget(); }

Task<> WhiteboardDesk::AskToClear(Ref<QueltWhiteboard> board) {
  const std::string title = QueltLoc::Get("whiteboard.clear.title"), body = QueltLoc::Get("whiteboard.clear.body"),
                    confirm = QueltLoc::Get("whiteboard.clear.confirm"), cancel = QueltLoc::Get("common.cancel");
  const Answer answer = co_await QueltPopup::Ask(
      {.title = title, .message = body, .confirm = confirm, .cancel = cancel, .destructive = true});
  // The board may have gone while the question was open.
  if (answer != Answer::Yes || !board) co_return;
  // A refusal shows nothing here, since whoever says no in `MayClear` shows why.
  if (board->ClearForEveryone()) PlayNotice::ShowKey("whiteboard.cleared", ToastKind::Success);
}

}  // namespace Quelt::Whiteboard
