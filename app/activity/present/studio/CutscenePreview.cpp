/*
 * Shows the film as it is at one moment: a camera of its own renders into a texture, and card,
 * bars, fade and words lie over it. Everything hangs on time_: each frame Play moves it on while
 * the film runs, then Draw sets every layer from it, so that seeking and playing take the same way
 * to the screen. reel_ answers what is to be seen at a time. Follow builds it, and has to do so
 * again after a change of the film. AddButtons must have run before the first frame, since Draw
 * writes the clock, and the editor's timeline must exist by then too.
 */
#include "app/activity/present/studio/CutscenePreview.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/present/QueltPresent.h"
#include "app/activity/present/studio/ClipWords.h"
#include "app/activity/present/studio/CutsceneEditor.h"
#include "app/activity/present/studio/CutsceneTimeline.h"
#include "app/activity/stage/PresentStage.h"
#include "app/interface/kit/QueltNumbers.h"
#include "engine/device/RenderTarget.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float BarShare = PresentStage::BarShare;
constexpr Vector2 CardScreen{1920, 1080};  // for which cards are drawn
constexpr int PictureWidth = 1280, PictureHeight = 720;
// In a film of 10 s, play pressed at 9.97 begins at 0, while at 9.9 it goes on from there.
constexpr float AlmostOver = 0.05f;  // seconds: playing begins anew

// The offsets are zero, so the anchors alone give the size: a share of the frame, whatever size
// that has.
Image& Black(Node& parent, std::string name, Vector2 from, Vector2 to) {
  Box& box = Factory::Rect(parent, std::move(name));
  box.SetAnchors(from, to).SetPivot({0.5f, 0.5f}).SetOffsetMin({}).SetOffsetMax({});
  Image& image = box.node().Add<Image>();
  image.SetColor({0, 0, 0, 1});
  image.pointerTarget = false;
  return image;
}

// The theme would otherwise set the colour of these words. They stand on a film and not on a
// panel, so they keep the one given here.
Label& Over(Node& frame, TextRole role, Color colour) {
  Label& words = CreatorUI::Words(frame, "", role);
  words.node().Get<UI::QueltThemedText>()->manageColor = false;
  words.SetColor(colour);
  words.pointerTarget = false;
  return words;
}

}  // namespace

// The order counts: BuildEye looks for the node "Picture" that Build makes, and Follow reads the
// film through editor_.
CutscenePreview& CutscenePreview::Make(Node& parent, CutsceneEditor& editor) {
  Box& area = Factory::Rect(parent, "Preview");
  Factory::Size(area, -1, -1, 1, 1);
  CutscenePreview& preview = area.node().Add<CutscenePreview>();
  preview.editor_ = editor;
  preview.Build();
  preview.BuildEye();
  preview.Follow();
  QueltCharacter::NamedElsewhere->Add(&preview, &CutscenePreview::HidesName);  // names don't belong into films
  return preview;
}

// Later children lie over earlier ones: picture, card, bars, fade, then the words. A fade thus
// covers card and bars, while the name of the shot and the subtitle stay legible.
void CutscenePreview::Build() {
  Box& room = Factory::Rect(node(), "Room");
  room.Fill(14, 4, 14, 14);
  Box& frame = Factory::Rect(room, "Frame");
  frame.node().Add<AspectFitter>().SetAspect(CardScreen.x / CardScreen.y).SetMode(AspectFitter::Inside);
  frame.node().Add<Image>().SetColor({0, 0, 0, 1});
  frame.node().Add<::ClipBox>();
  frame_ = frame;
  Box& picture = Factory::Rect(frame, "Picture");
  Factory::Stretch(picture);
  picture.node().Add<TextureImage>().pointerTarget = false;
  Box& card = Factory::Rect(frame, "Card");
  // The card keeps the size for which it is drawn, and Draw scales it to the frame. In a frame 960
  // wide the scale is 0.5.
  card.SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({}).SetSize(CardScreen);
  card.node().Add<Group>().SetBlocksHits(false);
  card_ = card;
  barTop_ = Black(frame, "BarTop", {0, 1 - BarShare}, {1, 1}).box();
  barBottom_ = Black(frame, "BarBottom", {0, 0}, {1, BarShare}).box();
  veil_ = Black(frame, "Fade", {0, 0}, {1, 1});
  shot_ = Over(frame, TextRole::Caption, {1, 1, 1, 0.9f});
  shot_->SetWrap(false).SetAlign(AlignX::Left, AlignY::Middle);
  shot_->box().SetAnchors({0, 1 - BarShare}, {1, 1}).SetOffsetMin({12, 0}).SetOffsetMax({-12, 0});
  subtitle_ = PresentStage::SubtitlePlate(frame, {12, 12, 5, 6});
  caption_ = Over(subtitle_->node(), TextRole::BodySmall, {1, 1, 1, 1});
  caption_->SetWrap(true).SetAlign(AlignX::Center, AlignY::Middle);
}

void CutscenePreview::BuildEye() {
  Node& place = Scenes::Kept().Add("QueltCutscenePreviewCamera");
  eye_ = place.Add<Camera>([](Camera& eye) {
    // The copy brings the look of the main camera, and also its own matrices, viewport and aspect.
    // Those are reset below, or position, rotation and field of view from Draw might have no
    // effect.
    if (const Camera* main = Camera::Main()) eye.CopyFrom(*main);
    FilmSight::Prepare(eye);
    eye.ownView = eye.ownProjection = eye.ownCulling = std::nullopt;
    eye.viewport = {0, 0, 1, 1};
    eye.aspect = CardScreen.x / CardScreen.y;
    const Own<RenderTarget> picture = ::Make<RenderTarget>(PictureWidth, PictureHeight, TargetOptions{.samples = 4});
    picture->name = "QueltCutscenePreview";
    eye.SetTarget(picture);
    // Nothing is rendered until Draw has given the camera its first place.
    eye.SetEnabled(false);
  });
  frame_->node().Child("Picture")->Get<TextureImage>()->SetTexture(Own<Texture>(eye_->target()));
}

// The camera isn't below this node, so it would go on rendering while the preview is hidden. Draw
// switches it on again with the next frame.
void CutscenePreview::OnDisable() {
  if (eye_) eye_->SetEnabled(false);
  *sight_ = {};
}

// For the same reason the camera doesn't go away along with the preview and has to be destroyed by
// hand.
void CutscenePreview::OnDestroy() {
  if (eye_) Destroy(eye_->node());
}

void CutscenePreview::AddButtons(Node& row) {
  CreatorUI::IconButton(row, "ToStart", "skip_previous", "present.cutscene.toStart", {this, [this] { Seek(0); }});
  play_ = CreatorUI::IconButton(row, "Play", "play_arrow", "present.cutscene.preview",
                                {this, &CutscenePreview::TogglePlay}, ControlSize::Medium, ButtonVariant::Primary);
  clock_ = CreatorUI::Words(row, "", TextRole::BodySmall, ColorRole::TextSecondary);
  clock_->SetEvenDigits(true).SetWrap(false);
  Factory::Size(*clock_, 130, 24);
}

// ---- playing

void CutscenePreview::Seek(float seconds) {
  time_ = std::clamp(seconds, 0.0f, editor_->film().length);
  // Narration that was already spoken may be spoken again after a jump. A clip that began before
  // the new time stays silent, because Play only looks at starts from there on.
  said_.clear();
}

void CutscenePreview::TogglePlay() {
  if (playing_) return Pause();
  playing_ = true;
  play_->ShowPicture("pause");
  // Seek is called even if the time stays the same, since it also begins a new run for said_.
  Seek(time_ > editor_->film().length - AlmostOver ? 0 : time_);
}

// Does nothing unless the film is running, so a line that outlasts the film isn't cut off by it.
void CutscenePreview::Pause() {
  if (!std::exchange(playing_, false)) return;
  play_->ShowPicture("play_arrow");
  QueltPresent::Hush();
}

void CutscenePreview::Play() {
  const float before = time_, length = editor_->film().length;
  time_ = std::min(time_ + Clock::RealDelta(), length);
  for (const NarrationClip& clip : editor_->film().narration) {
    // A clip is due if its start lies from `before` up to, but not including, the new time. On the
    // way from 2.0 to 2.02, a clip at 2.0 is spoken now and one at 2.02 in the next frame. said_
    // keeps a clip silent that is moved ahead of the playhead after it was spoken.
    if (clip.at < before || clip.at >= time_ || !said_.insert(clip.id).second) continue;
    if (const NarrationLine* line = QueltPresent::Editing().Line(clip.line))
      QueltPresent::SayHere(*line, true).Forget();
  }
  // time_ was cut to the length, so the end is met exactly. This doesn't go through Pause, which
  // would hush the last line.
  if (time_ < length) return;
  playing_ = false;  // what is being said goes on to its end
  play_->ShowPicture("play_arrow");
}

// ---- the picture

void CutscenePreview::Follow() {
  reel_.emplace(editor_->film());
  // No key that ShowCard makes can equal this: they are empty or contain a slash. The card is
  // therefore drawn anew even if its clip is the same and only its content has changed.
  cardShown_ = "?";
  // The film may have become shorter than the moment shown.
  time_ = std::min(time_, editor_->film().length);
}

void CutscenePreview::OnFrame() {
  if (playing_) Play();
  Draw();
}

void CutscenePreview::Draw() {
  const CutsceneBlock& film = editor_->film();
  const std::optional<FilmReel::View> view = reel_->At(time_);
  // Where the reel has no view, the camera keeps its last place.
  if (view && eye_) {
    sight_->Look(view->position);
    eye_->node().SetPosition(view->position);
    eye_->node().SetRotation(view->rotation);
    eye_->fieldOfView = view->fov;
  }
  if (eye_) eye_->SetEnabled(true);
  barTop_->node().SetActive(film.letterbox);
  barBottom_->node().SetActive(film.letterbox);
  const FilmReel::Veil veil = reel_->VeilAt(time_);
  veil_->SetColor(veil.colour.WithAlpha(veil.amount));
  if (const float scale = frame_->width() / CardScreen.x; card_->node().localScale().x != scale)
    card_->node().SetLocalScale({scale, scale, 1});
  ShowCard();
  ShowCaption();
  const ShotClip* shot = film.ShotAt(time_);
  shot_->SetText(shot ? ClipWords::Of(*shot) : QueltLoc::Get("present.cutscene.noShot"));
  const auto say = [](float seconds) { return UI::QueltNumbers::Say(seconds, "0.0"); };
  clock_->SetText(say(time_) + " / " + say(film.length) + " s");
  // The playhead is moved from here each frame, so seeking and playing needn't tell the timeline.
  editor_->timeline().ShowTime(time_);
}

void CutscenePreview::ShowCard() {
  const CardClip* clip = reel_->CardAt(time_);
  // Cards darken what lies behind them: whoever works on a shot sees that.
  const bool onShot = !playing_ && std::ranges::count(editor_->film().shots, editor_->selected(), &ShotClip::id);
  // Only made transparent: the card stays built and is there at once when playing starts or
  // something else is chosen.
  card_->node().Get<Group>()->SetAlpha(onShot ? 0 : 1);
  const std::string wanted = clip ? clip->id + "/" + clip->card : "";
  // Building a card each frame would be wasteful, so it happens only when the clip or the card it
  // names changes.
  if (wanted == cardShown_) return;
  cardShown_ = wanted;
  CreatorUI::Clear(*card_);
  // A clip may name a card that doesn't exist. The area then stays empty.
  if (const CardDef* card = clip ? QueltPresent::Editing().Card(clip->card) : nullptr) PresentStage::Art(*card_, *card);
}

// In the lower bar, or on a ground of its own where it doesn't fit there.
void CutscenePreview::ShowCaption() {
  constexpr float Widest = 0.84f, Above = 8;
  const std::string words = Caption();
  subtitle_->node().SetActive(!words.empty());
  if (words.empty()) return;
  // The text has to be set before it is measured below.
  caption_->SetText(words);
  // As wide as the words need, but at most 84 percent of the frame: 840 in one that is 1000 wide.
  // Longer words wrap, and their height at that width decides whether they fit into the bar.
  const float width = std::min(caption_->Preferred().x + 1, Widest * frame_->width());
  const bool inBar = editor_->film().letterbox && caption_->Preferred(width).y <= BarShare * frame_->height();
  Factory::Size(*caption_, width);
  subtitle_->SetColor(inBar ? Color{0, 0, 0, 0} : PresentStage::SubtitleGround);
  // In the bar, the plate is centred on the bar's middle. Otherwise its lower edge stands 8 units
  // above where the bar ends, also in a film without bars.
  subtitle_->box().SetAnchors({0.5f, inBar ? BarShare / 2 : BarShare}).SetPivot({0.5f, inBar ? 0.5f : 0});
  subtitle_->box().SetAnchoredPosition({0, inBar ? 0 : Above});
}

// The narration that began last counts, and of two with the same start the later in the list. Its
// words stay for as long as the line takes to say, whatever the length of the clip. With clips at
// 2 and 5, the second counts from 5 on, and once it is over the first doesn't return.
std::string CutscenePreview::Caption() const {
  const NarrationClip* last = nullptr;
  for (const NarrationClip& clip : editor_->film().narration) {
    if (clip.at <= time_ && (!last || clip.at >= last->at)) last = &clip;
  }
  const NarrationLine* line = last ? QueltPresent::Editing().Line(last->line) : nullptr;
  return line && time_ - last->at < QueltPresent::LengthOf(*line) ? line->text.Get() : "";
}

}  // namespace Quelt::Creator
