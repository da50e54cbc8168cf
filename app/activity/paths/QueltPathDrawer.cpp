/*
 * Turns clicks, a walk or existing points into stops of one path. In each frame OnFrame first
 * checks whether drawing must end, then records if that mode is on, then hovers unless a press is
 * held. A press goes from TryPress through Drag to Release, and press_ keeps what lay under the
 * pointer when it began. Changes made here work on a copy of the path's block and go through
 * SavePath, except a dragged stop, which goes to StopHandle. A recording stays in recording_ until
 * Finish writes it.
 */
#include "app/activity/paths/QueltPathDrawer.h"

#include "app/activity/paths/PathTab.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/activity/paths/RecordedWay.h"
#include "app/activity/paths/StopHandle.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/RoomForWork.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/making/editing/EditWorldInput.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/making/panels/DrawingTools.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/room/QueltOnePanel.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Numbers.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

// Distances on the screen: how near the pointer must be to the drawn line, to a point, and how far
// a press may slip and still be a tap.
constexpr float PartPixels = 12, PointPixels = 44, TapPixels = Editing::EditWorldInput::TapSlopPixels;
// While recording, a place is kept after 3 m, or after standing still at least 1 m from the last
// one. Less than 0.1 m of movement counts as standing. Lifted keeps drawn lines just above the
// floor.
constexpr float RecordEvery = 3, MergeWithin = 1, Moves = 0.1f, Lifted = 0.05f, PointHeight = 0.4f;  // metres
constexpr double StillSeconds = 1;
constexpr Color DrawnColor{1, 0.92f, 0.016f, 1};

// A stop with a place of its own, linked to no point; its wait and pace keep their defaults of 0
// and 1.
StopDef OwnStop(Vector3 place) {
  StopDef stop;
  stop.SetOwn(place);
  return stop;
}

}  // namespace

// A drawer that is already there is used again with the new path. Adding one runs OnCreate, which
// sets instance_, so the lines below can rely on it. The path comes before the mode.
void QueltPathDrawer::Begin(QueltPath& path, Mode mode) {
  if (!instance_) Scenes::Active().Add("QueltPathDrawer").Add<QueltPathDrawer>();
  QueltOnePanel::Close(QueltOnePanel::Tools);  // one goes on with this path, not with the list
  instance_->path_ = path;
  instance_->SetMode(mode);
}

void QueltPathDrawer::End() {
  if (instance_) instance_->Finish();
}

// The canvas must exist before the bar, the tip and the card, which are built on it. The claim on
// the pointer made here is given back in OnDestroy.
void QueltPathDrawer::OnCreate() {
  instance_ = this;
  Editing::EditPointerClaims::Add(this);
  canvas_ = CreatorUI::Canvas("QueltPathDrawerUI", DrawingTools::Order, false);
  BuildBar();
  tip_ = DrawingTools::Tip(*canvas_, ColorRole::Warning);
  BuildRecordCard();
  const Color colour = CreatorUI::C(ColorRole::Warning, DrawnColor);
  ghost_ = CreatorMarkers::Line(node(), colour.WithAlpha(0.6f), 0.05f);
  plus_ = node().AddChild("PathInsert");
  CreatorMarkers::Part(*plus_, Mesh::Sphere(), {}, {}, One * 0.26f, colour.WithAlpha(0.85f));
  CreatorMarkers::Label(*plus_, "+", Up * 0.35f, 3).SetColor(colour);
  plus_->SetActive(false);
}

// The canvas isn't under this node, so it has to be destroyed by itself. The camera gets its
// flying back here, whichever way the drawing ended.
void QueltPathDrawer::OnDestroy() {
  LetWalk(false);
  Editing::EditPointerClaims::Remove(this);
  if (canvas_) Destroy(canvas_->node());
}

// The recording lives in this component, so it is written before the node goes. Nothing may use a
// member after this call, which is why OnFrame returns with it.
void QueltPathDrawer::Finish() {
  if (mode_ == Mode::Record) KeepRecording();
  DestroyNow(node());
}

// ---- what one sees of it

void QueltPathDrawer::BuildBar() {
  Box& bar = DrawingTools::Bar(*canvas_);
  room_ = bar.node().Get<UI::RoomForWork>();
  // The order must be that of the enum Mode: the index is cast to a Mode on a press, and SetMode
  // compares it with the mode to mark the button.
  constexpr std::array<std::array<const char*, 3>, 3> Modes{
      {{"paths.draw.click", "ads_click", "paths.draw.click.tip"},
       {"paths.draw.record", "fiber_manual_record", "paths.draw.record.tip"},
       {"paths.draw.chain", "link", "paths.draw.chain.tip"}}};
  const bool icons = UI::QueltUiScale::Factor() <= 1;  // with larger letters, there is only room for words
  for (size_t i = 0; i < Modes.size(); ++i) {
    const auto& [key, icon, tip] = Modes[i];
    modes_[i] = CreatorUI::Button(bar, key, ButtonVariant::Ghost, icons ? icon : "",
                                  {this, [this, i] { SetMode(Mode(i)); }}, ControlSize::Medium, tip);
  }
  Factory::Divider(bar);
  done_ = CreatorUI::Button(bar, "paths.drawing.done", ButtonVariant::Primary, "check",
                            {this, &QueltPathDrawer::Finish}, ControlSize::Medium, "paths.drawing.done.tip");
}

void QueltPathDrawer::BuildRecordCard() {
  // On phones, all of it is one row below the bar: one sees the path, and has a stick for each thumb.
  const bool isPhone = UI::QueltPhoneSize::IsPhone();
  // An edge of 1 hangs the card from the top, 176 down; an edge of 0 stands it on the bottom, 150
  // up. Anchor and pivot share the value, so the card grows away from that edge.
  const float width = isPhone ? 900 : 660, edge = isPhone ? 1 : 0;
  card_ = CreatorUI::Card(*canvas_, "Record", ColorRole::Surface, 16, isPhone ? 8 : 16, 10);
  card_->SetAnchors({0.5f, edge}).SetPivot({0.5f, edge}).SetAnchoredPosition({0, isPhone ? -176.0f : 150.0f});
  // The height of 100 is only a start, as the fitter below sets it from the content.
  card_->SetSize({width, 100});
  DrawingTools::StandBetween(*card_, width);
  card_->node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  Box& head = CreatorUI::Row(*card_, "Head", isPhone ? 16 : 8, isPhone ? 54 : 30);
  CreatorUI::Dot(head, CreatorUI::C(ColorRole::Danger, {1, 0, 0, 1}), 12);
  if (!isPhone) Factory::Size(CreatorUI::Label(head, "paths.record.title", TextRole::Subheading), -1, 28, 1);
  figures_ = CreatorUI::Words(head, "", TextRole::BodySmall, ColorRole::TextSecondary);
  if (!isPhone) CreatorUI::Hint(*card_, "paths.record.hint");
  // On phones the buttons go into the head itself, beside the figures, which keeps the card to one
  // row.
  Box& row = CreatorUI::Row(isPhone ? head : *card_, "Buttons", 8);
  row.node().Get<RowLayout>()->SetExpand(true, false);
  const auto button = [&](const char* key, ButtonVariant look, const char* icon, Action<> press) -> QueltButton& {
    QueltButton& made = CreatorUI::Button(row, key, look, icon, press, ControlSize::Large);
    Factory::FillWidth(made);
    return made;
  };
  // This adds a place whatever the distance from the last one, and during a pause too, since only
  // the automatic part of Record looks at those.
  button("paths.record.addHere", ButtonVariant::Secondary, "add",
         {this, [this] { recording_.Add(CreatorEdit::Here().place, Clock::RealTime()); }});
  pause_ = button("paths.record.pause", ButtonVariant::Secondary, "pause", {this, &QueltPathDrawer::TogglePause});
  button("paths.record.finish", ButtonVariant::Primary, "check", {this, &QueltPathDrawer::Finish});
  if (!isPhone) CreatorUI::Hint(*card_, "paths.record.tidy");
}

// Also called when a mode is chosen again, so it sets everything anew. Outside Record it leaves
// recording_ empty, and nothing reads it there.
void QueltPathDrawer::SetMode(Mode mode) {
  mode_ = mode;
  for (size_t i = 0; i < modes_.size(); ++i) modes_[i]->SetSelected(i == static_cast<size_t>(mode));
  card_->node().SetActive(mode == Mode::Record);
  done_->node().SetActive(mode != Mode::Record);  // the card has its own
  recording_ = {};
  LetWalk(mode == Mode::Record);
  if (mode != Mode::Record) return;
  if (UI::QueltPhoneSize::IsPhone()) QueltToasts::ShowKey("paths.record.hint");
  const double now = Clock::RealTime();
  // The recording begins with the place where one stands, so Record can call places.back() without
  // asking whether there is one.
  recording_ = {.places = {CreatorEdit::Here().place}, .started = now, .stillSince = now};
  recording_.lastSeen = recording_.places.front();
  SayPause();
}

// While one edits, the camera flies without the person. Whoever records a path has to walk along it.
void QueltPathDrawer::LetWalk(bool on) {
  // flew_ remembers that the camera was flying before the walk. Switching on twice doesn't lose
  // it, because the second time the camera no longer flies.
  if (!QueltEditPresenter::Instance) return;
  Editing::EditCameraDriver& camera = QueltEditPresenter::Instance->CameraDriver();
  const bool flies = camera.Mode() == Editing::EditCameraMode::Fly;
  if (on && flies) {
    camera.SetMode(Editing::EditCameraMode::Walk);
    // The exchange below forgets flew_ at once, so flying is given back one time at most. A camera
    // that flies again already, or an edit mode that has ended, is left as it is.
    flew_ = true;
  } else if (!on && std::exchange(flew_, false) && !flies && EditMode::IsOn()) {
    camera.SetMode(Editing::EditCameraMode::Fly);
  }
}

// Takes its own copy of the places, so lifting them by 5 cm changes neither the path nor the
// recording.
void QueltPathDrawer::ShowGhost(std::vector<Vector3> places) {
  for (Vector3& place : places) place.y += Lifted;
  ghost_->SetPoints(std::move(places));
}

// ---- every frame

void QueltPathDrawer::OnFrame() {
  // Escape typed in a text field doesn't end the drawing. Otherwise the key is taken, so that it
  // doesn't also reach the editor.
  const bool escaped = Keyboard::WentDown(Key::Escape) && !Editing::EditTypingFocus::Active();
  if (escaped) Keyboard::Take(Key::Escape);
  // The path can be deleted while one draws, so this comes before anything below that uses path_.
  if (!path_ || !EditMode::IsOn() || escaped) return Finish();
  if (mode_ == Mode::Record) Record();
  // During a press Hover would clear the line that Drag shows.
  if (!press_) Hover();
}

// Whatever the last frame found is cleared first, so an early return without a camera or mouse
// leaves no plus sign behind.
void QueltPathDrawer::Hover() {
  const Camera* view = Camera::Main();
  const Mouse* mouse = Mouse::Current();
  insert_ = std::nullopt;
  plus_->SetActive(false);
  // In Record mode the line belongs to Record, which has just drawn it for this frame.
  if (mode_ != Mode::Record) ghost_->SetPoints({});
  if (!view || !mouse) return;
  const Vector2 pointer = mouse->position();
  const bool overUi = Editing::EditPointerOverUi::Chrome(pointer);
  // A stop goes before the line that runs through it; otherwise one could not open or drag it.
  if (!overUi && !StopUnder(pointer)) FindInsert(pointer);
  ShowTip(pointer, overUi);
  if (insert_) {
    plus_->SetPosition(insert_->place + Up * Lifted);
    plus_->SetActive(true);
  } else if (!overUi && mode_ == Mode::Click && !path_->block().stops.empty()) {
    // From the last stop to the floor below the pointer, as a look at what a click would add. The
    // check for empty stops above protects back().
    if (const auto floor = DrawingTools::FloorUnder(pointer)) ShowGhost({path_->StopPositions().back(), *floor});
  }
}

void QueltPathDrawer::ShowTip(Vector2 pointer, bool overUi) {
  // The number that the new stop would have, counted from one: with two stops the tip says 3.
  const int next = static_cast<int>(path_->block().stops.size()) + 1;
  std::string words;
  if (!overUi && mode_ != Mode::Record) {
    words = insert_                ? QueltLoc::Get("paths.drawing.insert")
            : mode_ == Mode::Click ? QueltLoc::Get("paths.drawing.clickTip", {next})
                                   : QueltLoc::Get("paths.drawing.chainTip", {next});
  }
  DrawingTools::ShowTip(*tip_, *canvas_, pointer, words);
}

std::optional<size_t> QueltPathDrawer::StopUnder(Vector2 point) const {
  return DrawingTools::Under(point, path_->StopPositions());
}

QueltPoint* QueltPathDrawer::PointUnder(Vector2 point) const {
  const Camera* view = Camera::Main();
  QueltPoint* found = nullptr;
  // The limit shrinks with each nearer point, so the nearest within 44 pixels wins, and of two
  // equally near the first. Distances are taken 0.4 m above the point's place.
  float nearest = PointPixels;
  if (!view) return found;
  for (QueltPoint* one : QueltPoints::All()) {
    const auto seen = DrawingTools::OnScreen(*view, one->Position() + Up * PointHeight);
    if (!seen || (*seen - point).Length() >= nearest) continue;
    nearest = (*seen - point).Length();
    found = one;
  }
  return found;
}

// Finds where the drawn line passes below the pointer: a tap puts a stop there.
void QueltPathDrawer::FindInsert(Vector2 point) {
  const Camera* view = Camera::Main();
  if (!view || !path_->Line()) return;
  float nearest = PartPixels;
  // Span 0 leads from stop 0 to stop 1, so the index of a span is also that of the stop before the
  // new one.
  const auto& spans = path_->Line()->spans();
  for (size_t span = 0; span < spans.size(); ++span) {
    const std::vector<Vector3>& places = spans[span].points();
    for (size_t i = 1; i < places.size(); ++i) {
      const auto a = DrawingTools::OnScreen(*view, places[i - 1]), b = DrawingTools::OnScreen(*view, places[i]);
      if (!a || !b) continue;
      const Vector2 piece = *b - *a, to = point - *a;
      const float square = piece.x * piece.x + piece.y * piece.y;
      // The share of the piece at which the pointer is nearest. With a at (0, 0), b at (100, 0)
      // and the pointer at (30, 5), it is 3000 / 10000 = 0.3, and the pointer is 5 pixels away. A
      // piece seen end on has almost no length, so its start is taken instead of dividing by
      // nearly zero.
      const float share = square > 0.001f ? Clamp01((to.x * piece.x + to.y * piece.y) / square) : 0;
      const float away = (*a + piece * share - point).Length();
      if (away >= nearest) continue;
      nearest = away;
      insert_ = {span, Lerp(places[i - 1], places[i], share)};
    }
  }
}

// ---- the pointer in the space: while one draws, nothing else is selected or moved

bool QueltPathDrawer::TryPress(Vector2 point, const Camera&) {
  if (!path_) return false;
  room_->SetEnabled(true);
  Hover();  // fingers haven't hovered
  if (!StopUnder(point)) FindInsert(point);
  // Stop and insert are noted now, since Release must act on what was pressed and not on what lies
  // below the pointer later.
  press_ = {point, point, StopUnder(point), insert_};
  return true;
}

void QueltPathDrawer::Drag(Vector2 point, const Camera&) {
  if (!press_ || !path_) return;
  press_->at = point;
  // Asked anew in each call: stops may have gone since the press, hence the check of the index.
  // Drag only shows the way, and the stop itself moves in Release.
  const std::vector<Vector3> stops = path_->StopPositions();
  if (!press_->stop || *press_->stop >= stops.size() || (point - press_->from).Length() < Screen::Slip(TapPixels))
    return;
  if (const auto floor = DrawingTools::FloorUnder(point)) ShowGhost({stops[*press_->stop], *floor});
}

void QueltPathDrawer::Release(bool completed) {
  // Emptied before anything else, so that a press that was broken off leaves nothing and hovering
  // goes on.
  const std::optional<Press> press = std::exchange(press_, std::nullopt);
  if (!press || !completed || !path_) return;
  const bool tap = (press->at - press->from).Length() < Screen::Slip(TapPixels);
  if (press->stop && tap) {
    PathTab::OpenStop(*path_, static_cast<int>(*press->stop));
    room_->SetEnabled(false);  // one sees its page, until one draws on
  } else if (press->stop) {
    // Without floor below the pointer the stop stays where it was. A drag that began elsewhere
    // than on a stop does nothing.
    if (const auto floor = DrawingTools::FloorUnder(press->at)) StopHandle::Drop(*path_, *press->stop, *floor);
  } else if (tap && press->insert) {
    PathBlock block = path_->block();
    // After stop 0 means index 1. The smaller of the two keeps the index valid if stops have gone
    // since the press; at the size itself, the stop is appended.
    const size_t at = std::min(press->insert->after + 1, block.stops.size());
    block.stops.insert(block.stops.begin() + static_cast<ptrdiff_t>(at),
                       OwnStop(CreatorEdit::Floor(press->insert->place, 0.3f)));
    SavePath(block);
  } else if (tap) {
    Tap(press->at);
  }
}

// In Record mode a tap on free floor adds nothing, since places come from walking or from the
// card.
void QueltPathDrawer::Tap(Vector2 point) {
  if (mode_ == Mode::Chain) {
    const QueltPoint* under = PointUnder(point);
    if (!under) return QueltToasts::ShowKey("paths.drawing.noPoint");
    StopDef stop;
    // Only the id is kept, so the stop has no place of its own and goes along when the point is
    // moved.
    stop.point = under->Id();
    AddStop(stop);
  } else if (mode_ == Mode::Click) {
    if (const auto floor = DrawingTools::FloorUnder(point)) AddStop(OwnStop(*floor));
  }
}

void QueltPathDrawer::AddStop(StopDef stop) {
  PathBlock block = path_->block();
  block.stops.push_back(std::move(stop));
  SavePath(block);
}

// Each stop is a step of undo, however quickly one clicks.
void QueltPathDrawer::SavePath(const PathBlock& block) {
  // Changes still waiting in the recorder are closed first, or this one could join them in a
  // single step.
  if (QueltEditRecorder::Instance) QueltEditRecorder::Instance->Flush();
  QueltRecords::Change(*path_, [&](PathBlock& now) { now = block; });
}

// ---- recording

void QueltPathDrawer::Record() {
  const double now = Clock::RealTime();
  const Vector3 here = CreatorEdit::Here().place;
  if (!recording_.paused) {
    // lastSeen moves only after more than 0.1 m, so slow creeping adds up and counts as walking in
    // the end.
    if (Distance(here, recording_.lastSeen) > Moves) {
      recording_.lastSeen = here;
      recording_.stillSince = now;
    }
    // Measured from the last kept place. One who walks 7 m straight on leaves places near 3 m and
    // 6 m, and standing there for a second adds the one at 7 m.
    const float away = Distance(here, recording_.places.back());
    if (away >= RecordEvery || (now - recording_.stillSince >= StillSeconds && away >= MergeWithin))
      recording_.Add(here, now);
  }
  std::vector<Vector3> way = recording_.places;
  const int seconds = static_cast<int>(now - recording_.started), count = static_cast<int>(way.size());
  // Taken before the present place is added below, so the figures count kept places only. Time is
  // split for display: 125 seconds give 2 and "05".
  const float length = PathLine::Build(way, PathBlock::Straight, false).Length();
  figures_->SetText(
      QueltLoc::Plural("paths.record.stats", count,
                       {count, Numbers::RoundToInt(length), seconds / 60, Numbers::Format(seconds % 60, "00")}));
  way.push_back(here);
  ShowGhost(std::move(way));
}

void QueltPathDrawer::TogglePause() {
  recording_.paused = !recording_.paused;
  // Starts the second of standing still anew, so that time spent in a pause doesn't count towards
  // it.
  recording_.stillSince = Clock::RealTime();
  SayPause();
}

void QueltPathDrawer::SayPause() {
  // The button names what the next press does, not the present state.
  pause_->label->SetText(QueltLoc::Get(recording_.paused ? "paths.record.resume" : "paths.record.pause"));
  pause_->ShowPicture(recording_.paused ? "play_arrow" : "pause");
}

void QueltPathDrawer::KeepRecording() {
  // Taking the places out empties the recording, so a second call adds nothing. A single place is
  // just the start, and isn't kept.
  const std::vector<Vector3> places = std::exchange(recording_, {}).places;
  if (!path_ || places.size() < 2) return;
  PathBlock block = path_->block();
  for (Vector3 place : RecordedWay::Tidied(places, MergeWithin)) {
    // Compares with the last stop in the copy, including those just added. One who begins
    // recording within 1 m of the path's end gets no double stop there. All places are saved
    // together, as one step of undo.
    if (block.stops.empty() || Distance(place, QueltPath::PositionOf(block.stops.back())) >= MergeWithin)
      block.stops.push_back(OwnStop(place));
  }
  SavePath(block);
  QueltToasts::ShowKey("paths.record.added", ToastKind::Success);
}

}  // namespace Quelt::Creator
