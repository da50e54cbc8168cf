/*
 * Shows a model in the preview as a film on a texture, and turns, zooms, tours and plays it. Build
 * lays out the layers and starts Load, a coroutine that fills the model stage, puts its film on
 * the screen and creates a tour where the model has views. Drag, Zoom and Recentre change either
 * the tour or the angles around the model, whichever Inside() says, and then call Redraw, which
 * picks the matching camera. Tick redraws only while a clip plays or the tour moves, so a change
 * made at rest has to ask for its own drawing.
 */
#include "app/making/library/preview/QueltPreviewModelStage.h"

#include "app/files/downloads/CacheSystem.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/library/preview/QueltEnvironmentViews.h"
#include "base/Numbers.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

void QueltPreviewModelStage::Build(Box& panel, const QueltTheme&) {
  Box& film = Factory::Rect(panel, "Film");
  Box& dark = Factory::Rect(panel, "Dark");
  for (Box* layer : {&film, &dark}) {
    Factory::Stretch(*layer);
    Factory::Size(*layer).SetIgnored(true);
  }
  screen_ = film.node().Add<TextureImage>([](TextureImage& made) {
    made.SetColor({1, 1, 1, 0});
    made.pointerTarget = false;
  });
  dark_ = dark.node().Add<Image>([](Image& made) {
    made.SetColor({0, 0, 0, 0});
    made.pointerTarget = false;
  });
  Busy(panel);
  // A panel lower than one pixel counts as square, which also keeps the division away from zero.
  const float shape = panel.height() >= 1 ? panel.width() / panel.height() : 1;
  // The height is fixed and the width follows the panel. One of 600 by 400 has the shape 1.5 and
  // gets 1152 by 768 pixels; one of 1000 by 200 is held at 2.4 and gets 1843 by 768.
  Load(Numbers::RoundToInt(std::clamp(shape, 1 / WidestShape, WidestShape) * Film)).Forget();
}

Task<> QueltPreviewModelStage::Load(int width) {
  stage_ = Make<QueltModelStage>();
  // A second owner, because Dispose empties stage_ while this coroutine may still be waiting
  // inside the stage's own Load.
  const Own<QueltModelStage> stage = stage_;
  bool shown = false;
  if (Item.shape) {
    shown = stage->Load(*Item.shape, width, Film);
  } else if (!Item.addressable.empty()) {
    shown = co_await stage->LoadAddressable(Item.addressable, width, Film);
  } else {
    CacheSystem* files = CacheSystem::Instance.Get();
    shown = co_await stage->Load(files ? files->isFileExists(Item.link) : "", width, Film);
  }
  // The window can close during the wait. Nothing of the panel may be touched then, not even to
  // report a failure.
  if (!screen_ || Ended()) co_return;
  if (!shown) co_return Fail();
  Arrive();
  screen_->SetTexture(stage->Film());
  screen_->SetColor({1, 1, 1, 1});
  if (!stage->Views().empty()) {
    stage->Sky = true;
    // The resting yaw changes too, so that Recentre comes back to this side and not to that of
    // ordinary models.
    restYaw_ = yaw_ = EnvironmentYaw;
    tour_.emplace(stage->Views(), QueltModelStage::StageLayer);
  } else {
    stage->Stand();
  }
  for (const Own<AnimationClip>& clip : stage->Clips()) {
    // The number is taken before the name is added, so a nameless third clip gets 3. No clip is
    // left out, which keeps the places in names_ equal to those in Clips().
    names_.push_back(clip->name.empty() ? QueltLoc::Get("preview.animation", {names_.size() + 1}) : clip->name);
  }
  Redraw();
}

void QueltPreviewModelStage::Dispose() {
  // Ends this object first, so that a Load still waiting finds Ended() when it goes on.
  QueltPreviewStage::Dispose();
  if (stage_) stage_->Dispose();
  stage_ = nullptr;
}

// ---- looking at it

void QueltPreviewModelStage::Redraw() {
  if (!stage_ || !stage_->Ready()) return;
  if (Inside())
    stage_->DrawFrom(tour_->Position(), tour_->Rotation(), tour_->Fov());
  else
    stage_->Draw(yaw_, pitch_, zoom_);
}

void QueltPreviewModelStage::Tick() {
  // Playing and Moving are asked before the tour advances, so the step with which it comes to rest
  // is still drawn.
  bool changes = Playing();
  if (Inside()) {
    changes |= tour_->Moving();
    tour_->Tick(::Clock::RealDelta());
    if (dark_) dark_->SetColor({0, 0, 0, tour_->Dark()});
  }
  if (changes) Redraw();
}

void QueltPreviewModelStage::Drag(Vector2 by) {
  if (Inside()) {
    tour_->Look(by);
  } else {
    yaw_ += by.x * 0.4f;
    // Stops short of looking straight down or up. From 18, a drag of -300 would lead to 138 and is
    // held at 85.
    pitch_ = std::clamp(pitch_ - by.y * 0.4f, -85.0f, 85.0f);
  }
  Redraw();
}

void QueltPreviewModelStage::Zoom(float by) {
  if (Inside())
    tour_->Zoom(by);
  else
    zoom_ = std::clamp(zoom_ - by, 0.35f, 3.0f);
  Redraw();
}

void QueltPreviewModelStage::Recentre() {
  if (Inside()) {
    tour_->Recentre();
  } else {
    yaw_ = restYaw_;
    pitch_ = RestPitch;
    zoom_ = 1;
  }
  Redraw();
}

// ---- its views

std::vector<std::string> QueltPreviewModelStage::ViewNames() const {
  std::vector<std::string> names;
  if (!stage_) return names;
  for (const Ref<Node>& view : stage_->Views()) {
    names.push_back(std::to_string(names.size() + 1) + ". " + (view ? QueltEnvironmentViews::Label(view->name) : ""));
  }
  return names;
}

void QueltPreviewModelStage::Overview() {
  if (tour_ && tour_->Smooth()) tour_->Run(false);
  inside_ = false;
  // Tick sets the darkness only while inside, so a fade left halfway would otherwise stay over the
  // model.
  if (dark_) dark_->SetColor({0, 0, 0, 0});
  Redraw();
}

void QueltPreviewModelStage::Spot(int which, bool relative) {
  if (!tour_) return;
  const bool was = std::exchange(inside_, true);
  // From outside there is no current view to count from: a step of 1 begins at view 0, and a step
  // of -1 asks for -1. Inside, at view 2, the same steps give 3 and 1.
  if (relative) which = was ? tour_->At() + which : which < 1 ? -1 : 0;
  tour_->Jump(which);
}

void QueltPreviewModelStage::Smooth(bool on) {
  if (!tour_) return;
  // A run needs a view to start from, so one that is begun from outside enters at the first.
  if (on && !inside_) Spot(0, false);
  tour_->Run(on);
  Redraw();
}

// ---- its movements

const AnimationClip* QueltPreviewModelStage::Clip() const {
  const auto place = static_cast<size_t>(chosen_);
  return stage_ && place < stage_->Clips().size() ? stage_->Clips()[place].Get() : nullptr;
}

ClipPlayer::State* QueltPreviewModelStage::State() const {
  return Motion() && Clip() ? Motion()->Find(Clip()->name) : nullptr;
}

void QueltPreviewModelStage::Choose(int which) {
  // Asked before Stop, after which the answer would be lost.
  const bool played = Playing();
  // Without clips the upper bound would be -1; it is raised to 0, and Clip() then finds nothing at
  // that place.
  chosen_ = std::clamp(which, 0, std::max(static_cast<int>(names_.size()) - 1, 0));
  if (!Motion() || !Clip()) return;
  Motion()->Stop();
  if (played) return Play();
  // A clip at rest still shows its first pose, and Tick would not draw that by itself.
  Motion()->Sample(Clip()->name, 0);
  Redraw();
}

// It goes on where it was held.
void QueltPreviewModelStage::Play() {
  ClipPlayer::State* state = State();
  if (!state) return;
  const float at = state->time;
  state->end = AnimationClip::End::Repeat;
  Motion()->Play(state->name());
  // Put back after the start, so that the place left by Pause or Seek holds whatever Play does to
  // the time.
  state->time = at;
}

void QueltPreviewModelStage::Pause() {
  if (ClipPlayer::State* state = State()) state->enabled = false;
}

double QueltPreviewModelStage::At() {
  const ClipPlayer::State* state = State();
  // Whole rounds of a repeating clip are taken off: 7.5 seconds in a clip of 3 give 1.5. The tiny
  // lower bound keeps a clip without length from dividing by zero.
  return state ? std::fmod(state->time, std::max(state->length(), 0.0001f)) : 0;
}

float QueltPreviewModelStage::Progress() { return Length() > 0 ? Clamp01(static_cast<float>(At() / Length())) : -1; }

void QueltPreviewModelStage::Seek(float share) {
  ClipPlayer::State* state = State();
  if (!state) return;
  state->time = state->length() * Clamp01(share);
  // While it plays, Tick draws the new place anyway. At rest the pose has to be sampled and drawn
  // here.
  if (Playing()) return;
  Motion()->Sample(state->name(), state->time);
  Redraw();
}

// ---- what it is

std::string QueltPreviewModelStage::Facts() {
  if (Failed()) return QueltLoc::Get("preview.failed");
  if (!stage_ || !stage_->Ready()) return QueltLoc::Get("preview.loading");
  const QueltModelFacts& facts = stage_->Facts();
  const Vector3 size = stage_->Box().size();
  const std::string bytes = Readable(facts.Bytes);
  if (tour_) {
    const std::string about = QueltLoc::Get("tour.facts", {facts.Triangles, size.x, size.z, size.y});
    return facts.Bytes > 0 ? about + " · " + bytes : about;
  }
  if (Item.shape) return QueltLoc::Get("preview.factsShape", {facts.Vertices, facts.Triangles, size.x, size.y, size.z});
  auto counted = [](std::string_view one, std::string_view many, int count) {
    return QueltLoc::Get(count == 1 ? one : many, {count});
  };
  QueltLoc::Arguments all{facts.Vertices,
                          facts.Triangles,
                          counted("preview.mesh", "preview.meshes", facts.Meshes),
                          counted("preview.material", "preview.materials", facts.Materials),
                          size.x,
                          size.y,
                          size.z};
  if (facts.Bytes <= 0) return QueltLoc::Get("preview.factsBuilt", all);
  // The size of the file comes last, so the arguments before it keep their places in both texts.
  all.push_back(bytes);
  return QueltLoc::Get("preview.facts", all);
}

std::string_view QueltPreviewModelStage::HintKey() {
  return Inside() ? "tour.hint" : names_.empty() ? "preview.hint" : "preview.hintAnimated";
}
