/*
 * Shows one film on this device, from Begin to Finish. In each frame Update takes the film's time
 * from the room's clock and works out picture, veil, lines, card and the offer to skip from it, so
 * a view that starts late joins at the right place. Begin takes over the player's camera,
 * movement, cursor and windows; Finish gives them back and reports to CutscenePlayer. Skipping
 * doesn't end the view here: it asks CutscenePlayer, which decides what becomes of it.
 */
#include "app/activity/present/CutsceneView.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/present/QueltPresent.h"
#include "app/activity/stage/HeadsetCinema.h"
#include "app/activity/stage/PresentStage.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/headset/QueltXRRig.h"
#include "app/people/moving/QueltInput.h"
#include "engine/input/Fingers.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/sound/StageVoice.h"

namespace Quelt::Creator {

namespace {

using Factory = UI::QueltUIFactory;

constexpr int ScreenWidth = 1600, ScreenHeight = 900, ScreenOrder = 28495;
constexpr float LeastWords = 0.5f;                  // seconds of a line that are worth hearing
constexpr float HoldToSkip = 1, LettingGo = 2;      // seconds, and how much faster it is forgotten
constexpr float EndsIn = 0.3f, EndsEarlyIn = 0.5f;  // seconds of the fade back to one's own view
constexpr float Nearest = 0.1f;                     // metres
constexpr Color Black{0, 0, 0, 1};

// A headset whose rig has no head yet falls back to the main camera; the result may still be null,
// and MakeCamera allows for that.
Camera* EyesOfPlayer() {
  if (DeviceManager::IsHeadset() && QueltXRRig::Current && QueltXRRig::Current->Head())
    return QueltXRRig::Current->Head();
  return Camera::Main();
}

}  // namespace

CutsceneView::CutsceneView(QueltCutscene& film, int64_t t0, bool everyone)
    : id_(film.Id()), t0_(t0), everyone_(everyone), film_(film), reel_(film.block()) {}

// Since counts in milliseconds: 2500 of them give 2.5 seconds, and a film that begins in 150 gives
// -0.15.
float CutsceneView::Time() const { return static_cast<float>(QueltPresent::Since(t0_)) / 1000; }

void CutsceneView::Begin() {
  PresentStage& stage = PresentStage::Get();  // before the cinema, which takes it along
  // Comes before MakeCamera, which copies this camera and adds another one tagged as the main
  // camera.
  main_ = EyesOfPlayer();
  MakeCamera();
  stage.HideCard();  // what was shown and said before belongs to the room
  QueltPresent::Hush();
  stage.LetterboxNow(false);
  stage.Letterbox(block().letterbox && !DeviceManager::IsHeadset());
  QueltMoveLock::Hold(this);
  windows_.emplace();
  // A question that is still open keeps the mouse, and the film goes on behind it.
  cursorWasFree_ = QueltPointerMode::IsCursorFree() && !QueltPointerMode::IsHeld();
  // Comes after cursorWasFree_ is noted: capturing would change the answer by which Finish decides
  // whether to release the cursor.
  if (DeviceManager::IsDesktop() && !QueltPointerMode::IsHeld()) QueltPointerMode::Capture();
  quiet_.emplace(UI::ScreenPlaces::AllOfPlay);
  // Settled once for the whole film: who comes in later changes neither the note nor what is
  // offered for skipping.
  withOthers_ = everyone_ && QueltCreatorNet::Everyone().size() > 1;
  stage.Note(withOthers_ ? UI::QueltLoc::Get("present.cutscene.note") : std::string());
  film_->OnStarted();
}

// ---- the picture

void CutsceneView::MakeCamera() {
  const bool headset = DeviceManager::IsHeadset();
  Node& node = Scenes::Active().Add("QueltCutsceneCamera");
  node.tag = "MainCamera";  // names and speech bubbles turn to it
  node.SetPosition(main_ ? main_->node().position() : Vector3{0, 1.7f, 0});
  if (main_) node.SetRotation(main_->node().rotation());
  camera_ = node.Add<Camera>([&](Camera& camera) {
    if (main_) {
      camera.CopyFrom(*main_);
      camera.layers = HeadsetCinema::RoomMask(*main_);
      camera.clear = HeadsetCinema::RoomClear(*main_);
      camera.background = HeadsetCinema::RoomBack(*main_);
    }
    // A view or projection copied from the player's camera would stand in for the one that follows
    // from the position and field of view set by Film.
    camera.ownView = camera.ownProjection = camera.ownCulling = std::nullopt;
    camera.near = std::max(camera.near, Nearest);
    // With the player's camera at 0 this gives -5 in a headset, where that camera goes on and
    // shows the film's texture, and 5 elsewhere, where the film takes its place.
    camera.depth = (main_ ? main_->depth : 0) + (headset ? -5.0f : 5.0f);
    FilmSight::Prepare(camera);
  });
  StageVoice::ear = node;
  // Leaves before mainWas_ is set, so the player's camera stays on in a headset and Finish doesn't
  // touch it.
  if (headset) return MakeScreen();
  mainWas_ = main_ && main_->enabled();
  if (main_) main_->SetEnabled(false);
}

// Nothing moves the view of who wears a headset.
void CutsceneView::MakeScreen() {
  target_ = Make<RenderTarget>(ScreenWidth, ScreenHeight, TargetOptions{.samples = 2});
  target_->name = "QueltCutsceneScreen";
  camera_->SetTarget(target_);
  camera_->viewport = {0, 0, 1, 1};
  camera_->aspect = 0;
  Node& screen = Scenes::Active().Add("QueltCutsceneScreen");
  screen.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(ScreenOrder);
  });
  screen.Need<Box>().SetSize({1920, 1080});
  Box& picture = Factory::Rect(screen, "Picture");
  Factory::Stretch(picture);
  TextureImage& shown = picture.node().Add<TextureImage>([](TextureImage& image) { image.pointerTarget = false; });
  shown.SetTexture(Own<Texture>(target_));
  Box& veil = Factory::Rect(screen, "Veil");
  Factory::Stretch(veil);
  screenVeil_ = veil.node().Add<Image>([](Image& image) { image.pointerTarget = false; });
  screenVeil_->SetColor(Black.WithAlpha(0));
  screen.SetLayers(HeadsetCinema::Layer);
  screen_ = screen;
  // Enter comes first, as PlaceScreen asks the cinema whether it is on and where the screen
  // belongs.
  HeadsetCinema::Enter(this);
  PlaceScreen();
}

void CutsceneView::PlaceScreen() {
  if (!screen_) return;
  HeadsetCinema::Tick();
  screen_->Get<Canvas>()->SetEnabled(HeadsetCinema::On());
  screen_->SetPosition(HeadsetCinema::Position());
  screen_->SetRotation(HeadsetCinema::Rotation());
  screen_->SetLocalScale(One * HeadsetCinema::Scale);
}

void CutsceneView::Film(float time) {
  const auto view = reel_.At(time);
  if (!view || !camera_) return;
  // OnShot is told once for each change of shot, not in each frame. shot_ starts at -1, so the
  // first shot, numbered from 0, is told too.
  if (std::exchange(shot_, view->shot) != view->shot) film_->OnShot(view->shot);
  camera_->node().SetPosition(view->position);
  camera_->node().SetRotation(view->rotation);
  camera_->fieldOfView = view->fov;
}

// In a headset it lies on the film's screen alone: a bright flash before both eyes would hurt.
void CutsceneView::Veil(float time) {
  const FilmReel::Veil veil = reel_.VeilAt(time);
  if (screenVeil_)
    screenVeil_->SetColor(veil.colour.WithAlpha(veil.amount));
  else
    PresentStage::Get().FadeNow(veil.colour, veil.amount);
}

// ---- in each frame

void CutsceneView::Update() {
  const Own<CutsceneView> self(this);  // others may let go of it once it ends
  if (finished_) return;
  // If the film or its camera is gone, the view ends as though the film were over, and still gives
  // everything back.
  if (!film_ || !camera_) return Finish(End::Over);
  // Until the film begins its time is held at 0, so its first picture already stands there.
  const float time = std::max(Time(), 0.0f);
  Film(time);
  if (finished_) return;  // whoever heard of the shot has ended it
  sight_.Look(camera_->node().position());
  PlaceScreen();
  Veil(time);
  Speak(time);
  ShowCard(time);
  OfferSkip();
  if (!finished_ && time >= block().length) Finish(End::Over);
}

void CutsceneView::Speak(float time) {
  const auto& lines = block().narration;
  // Who joins late runs through all lines begun so far in one frame; said_ never goes back, so no
  // line comes twice.
  for (; said_ < lines.size() && lines[said_].at <= time; ++said_) {
    const NarrationLine* line = QueltPresent::Pieces().Line(lines[said_].line);
    FaceCamera(line && line->speaker != NarrationLine::Narrator ? QueltCharacter::Get(line->speaker) : nullptr);
    // Only a line with more than half a second left is spoken: one of 4 seconds that began at 10
    // is still heard when joined at 13.4, but not at 13.6.
    if (line && time - lines[said_].at < QueltPresent::LengthOf(*line) - LeastWords)
      QueltPresent::SayHere(*line, block().forceSubtitles).Forget();
  }
}

// Whoever speaks in a film does so to those who watch it, not to somebody who happens to stand beside them.
void CutsceneView::FaceCamera(QueltCharacter* speaker) {
  // At most one character is held at a time. Null, for the narrator or an unknown line, only lets
  // go of the last one.
  if (speaker_ == speaker) return;
  if (speaker_) speaker_->ReleaseLook(QueltCharacter::LookHolder::Film);
  speaker_ = Ref<QueltCharacter>(speaker);
  if (speaker) speaker->HoldLook(QueltCharacter::LookHolder::Film, &camera_->node());
}

void CutsceneView::ShowCard(float time) {
  const CardClip* clip = reel_.CardAt(time);
  // Goes by the clip's id, so the stage is told only when the clip changes, and a card used by two
  // clips is shown anew.
  if ((clip ? std::string_view(clip->id) : "") == card_) return;
  card_ = clip ? clip->id : "";
  const CardDef* card = clip ? QueltPresent::Pieces().Card(clip->card) : nullptr;
  // The card gets only the time it has left: joined at 7, a clip that ends at 9 shows for 2
  // seconds.
  if (card)
    PresentStage::Get().ShowCard(*card, clip->End() - time);
  else
    PresentStage::Get().HideCard();
}

// ---- skipping

// Keys in a field, and those for a window, belong to that.
bool CutsceneView::SkipHeld() const {
  if (DeviceManager::IsHeadset())
    return HeadsetCinema::On() && QueltInput::ControllerHeld(QueltHand::Right, QueltControllerButton::Trigger);
  return Keyboard::Held(Key::Space) && !Editing::EditTypingFocus::Active() && !QueltPointerMode::IsHeld();
}

// Makers who try out their film need not see all of it each time.
bool CutsceneView::MaySkip() const { return block().skippable || (EditMode::IsOn() && !withOthers_); }

// The screen is the film's. How to skip it is said at its beginning, and to who touches anything.
bool CutsceneView::IsRestless() {
  constexpr double Shown = 4;  // seconds
  const Mouse* mouse = Mouse::Real();
  const bool touches = Keyboard::AnyWentDown() || !Fingers::All().empty() || (mouse && mouse->WentDown());
  // The first call finds 0 and so shows the hint at the beginning; after that each touch gives it
  // 4 more seconds from then.
  if (touches || skipSaidUntil_ <= 0) skipSaidUntil_ = Clock::RealTime() + Shown;
  return Clock::RealTime() < skipSaidUntil_;
}

void CutsceneView::OfferSkip() {
  PresentStage& stage = PresentStage::Get();
  // The host of an online room may skip a film for everybody even where the film itself doesn't
  // allow skipping.
  const bool forAll = everyone_ && QueltCreatorNet::Online() && QueltPlayers::HostsHere();
  if (!MaySkip() && !forAll) {
    skipsForAll_.reset();
    offersSkip_ = false;
    return stage.SkipHint("");
  }
  const bool headset = DeviceManager::IsHeadset(), phone = DeviceManager::IsMobile();
  // An empty skipsForAll_ differs from both true and false, so the words are fetched the first
  // time and again after the offer was withdrawn.
  const bool offers = headset || held_ > 0 || IsRestless(), anew = skipsForAll_ != forAll;
  if (anew) {
    skipsForAll_ = forAll;
    const char* device = headset ? ".headset" : "";
    skipWords_ = UI::QueltLoc::Get(std::string("present.skip") + (forAll && withOthers_ ? ".everyone" : "") + device);
  }
  if (phone) {
    // The button is set only when it comes, goes or changes its words.
    if (std::exchange(offersSkip_, offers) == offers && !anew) return;
    return stage.SkipButton(skipWords_,
                            offers ? Action<>(this, [this] { CutscenePlayer::AskSkip(*this); }) : Action<>());
  }
  const bool holds = SkipHeld();
  if (!headset) holds ? QueltKeyClaims::UsedSpace() : QueltKeyClaims::ListenSpace();
  // Let go after 0.6 seconds, the hold is forgotten in 0.3. While any of it is left, the hint
  // stays in sight.
  held_ = holds ? held_ + Clock::RealDelta() : std::max(held_ - LettingGo * Clock::RealDelta(), 0.0f);
  stage.SkipHint(offers || holds ? skipWords_ : std::string(), Clamp01(held_ / HoldToSkip));
  if (held_ < HoldToSkip) return;
  // Emptied before asking, so a key that stays down has to be held for another full second before
  // it asks again.
  held_ = 0;
  CutscenePlayer::AskSkip(*this);
}

// ---- the end

void CutsceneView::Finish(End how) {
  // Only the first call counts. Without quiet_ the view has never begun, so there is nothing to
  // give back and Done isn't called.
  if (std::exchange(finished_, true) || !quiet_) return;
  const Own<CutsceneView> self(this);
  const bool headset = DeviceManager::IsHeadset(), early = how != End::Over;
  PresentStage& stage = PresentStage::Get();
  stage.Letterbox(false);
  stage.SkipHint("");
  stage.SkipButton("", {});
  stage.Note("");
  if (!card_.empty()) stage.HideCard();
  if (early) QueltPresent::Hush();
  FaceCamera(nullptr);
  // A film that is replaced leaves the screen to the next one: no fade here, and no OnFinished
  // below.
  if (!headset && how != End::Replaced) stage.Fade(Black, early ? EndsEarlyIn : EndsIn, false);
  if (camera_) Destroy(camera_->node());
  if (main_ && mainWas_) main_->SetEnabled(true);
  StageVoice::ear = nullptr;
  HeadsetCinema::Leave(this);
  if (screen_) Destroy(*screen_);
  QueltMoveLock::Drop(this);
  quiet_.reset();
  if (DeviceManager::IsDesktop() && cursorWasFree_) QueltPointerMode::Release();
  windows_.reset();
  // Told only after everything is given back, so a listener that starts another film finds the
  // player's own view again.
  if (film_ && how != End::Replaced) film_->OnFinished();
  CutscenePlayer::Done(*this, how == End::Skipped);
}

}  // namespace Quelt::Creator
