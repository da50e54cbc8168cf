/*
 * Shows the edited character in a preview, with its name tag, a speech bubble and buttons for
 * standing, walking and talking. Show takes a copy of the character. A different model is loaded
 * and fitted later in OnReady, while the same model is fitted at once. The support of the face
 * doubles as the sign that a body stands: it is empty from the change of model until OnReady, and
 * speaking and photographing do nothing without it.
 */
#include "app/activity/characters/studio/CharacterStage.h"

#include "app/activity/characters/PersonPictures.h"
#include "app/activity/characters/QueltCharacterFace.h"
#include "app/activity/characters/QueltSpeech.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "content/motions/Standing.h"
#include "engine/animation/Animator.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// Paired by index with Slots below: button i shows slot i, and ShowBase walks both together.
constexpr std::array<std::string_view, 3> Bases{"characters.preview.standing", "characters.preview.walking",
                                                "characters.preview.talking"};
constexpr CharacterMotion::Slot Slots[] = {CharacterMotion::Standing, CharacterMotion::Walking,
                                           CharacterMotion::Talking};

// A sign over the picture, as wide as its words.
Box& AddPlate(Node& place, const char* name, Vector2 anchor, Vector2 at, ColorRole fill, float alpha) {
  Image& plate = Factory::Panel(place, name, fill, 16);
  plate.SetColor(plate.color().WithAlpha(alpha));
  CreatorUI::Loose(plate);
  // Anchor and pivot are the same point, so a plate grows away from the edge that it is fixed to.
  plate.box().SetAnchors(anchor).SetPivot(anchor).SetAnchoredPosition(at);
  return plate.box();
}

}  // namespace

CharacterStage::CharacterStage(Node& place) {
  LitStage::Under(place);
  place.Add<UI::QueltPaper>();
  preview_ = QueltMotionPreview::Make(place, 880, 1600);
  preview_->BodyReady.Listen(this, &CharacterStage::OnReady);
  UI::QueltTooltipTarget::Explain(preview_.Get(), "characters.preview.turn");
  preview_->BodyFailed.Listen(Action<>(this, [this] { Failed(); }));

  plate_ = AddPlate(place, "NameTag", {0.5f, 1}, {0, -18}, ColorRole::Surface, 0.92f);
  Factory::Row(*plate_, 8, {18, 18, 8, 8});
  plate_->node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  // Name and role are typed by people, so tags in them are shown as plain text.
  const auto line = [&](TextRole role, ColorRole colour) {
    Label& label = CreatorUI::Words(*plate_, "", role, colour);
    label.SetWrap(false).SetTags(false);
    return &label;
  };
  name_ = line(TextRole::BodyStrong, ColorRole::TextPrimary);
  role_ = line(TextRole::BodySmall, ColorRole::TextSecondary);

  bubble_ = AddPlate(place, "Saying", {0.5f, 0}, {0, 76}, ColorRole::Surface, 0.95f);
  // Stretched across the picture with 48 / 2 = 24 left free at each side; only the height follows
  // the words. The buttons below end at 18 + 46 = 64, or at 6 + 60 = 66 on a phone, so the bubble
  // at 76 clears them.
  bubble_->SetAnchors({0, 0}, {1, 0}).SetSizeDelta({-48, 0});
  Factory::Column(*bubble_, 0, {16, 16, 12, 12});
  bubble_->node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  words_ = CreatorUI::Words(*bubble_, "");
  words_->SetTags(false).SetWrap(true).SetAlign(AlignX::Center, AlignY::Middle);
  bubble_->node().SetActive(false);

  const bool isPhone = UI::QueltPhoneSize::IsPhone();  // fingers need higher buttons, and feet are seen above them
  Box& bases = AddPlate(place, "Bases", {0.5f, 0}, {0, isPhone ? 6.0f : 18.0f}, ColorRole::Surface, 0.92f);
  bases.SetSize({350, isPhone ? 60.0f : 46.0f});
  Factory::Row(bases, 4, isPhone ? Padding{} : Padding{4, 4, 4, 4}).SetExpand(true, false);
  for (size_t i = 0; i < Bases.size(); ++i) {
    QueltButton& button =
        CreatorUI::Button(bases, Bases[i], ButtonVariant::Ghost, "", {this, [this, i] { ShowBase(Slots[i]); }},
                          ControlSize::Small, std::string(Bases[i]) + ".tip");
    Factory::FillWidth(button);
    button.SetSelected(i == 0);
    bases_.push_back(&button);
  }
}

// ---- how it looks

void CharacterStage::Show(const CharacterDef& character) {
  // The whole character is copied because OnReady may need it much later, when the caller's one
  // has moved on.
  character_ = CharacterDef(character);
  const std::string name = character.Name(), role = character.role.Get(), model = character.body.File();
  name_->SetText(name);
  role_->SetText(role);
  // An empty label would still take its gap in the row.
  role_->node().SetActive(!role.empty());
  plate_->node().SetActive(character.body.nameTag);
  preview_->walkSpeed = character.behaviour.walkSpeed;
  preview_->runSpeed = character.behaviour.runSpeed;
  // The new model is noted at once, so further changes during the loading don't start it again.
  // Support is dropped before the loading, and fitting is left to OnReady.
  if (std::exchange(shown_, model) != model) {
    support_.reset();
    return preview_->Show(model, character.body.heightM);
  }
  // While a model is loading there is nothing to fit; OnReady then uses the copy made above, with
  // all changes up to that moment.
  if (support_) Fit();
}

void CharacterStage::OnReady() {
  Node& body = *preview_->Body();
  // Support comes first, because those who listen to Ready read it. The face has to be there
  // before Fit, which uses it without a test.
  support_ = QueltCharacterBody::Check(&body);
  body.Need<QueltCharacterFace>();
  Fit();
  Ready();
}

// Needs a standing body with its face component, so it is called only from OnReady or while there
// is support.
void CharacterStage::Fit() {
  Node& body = *preview_->Body();
  QueltCharacterBody::Fit(body, character_.body.heightM);
  // The view is framed anew only for another height, so a change of name or motion leaves it as it
  // is.
  if (preview_->height() != character_.body.heightM) preview_->Frame(character_.body.heightM);
  QueltCharacterBody::Animate(*preview_->Motion(), character_.animations);
  body.Get<QueltCharacterFace>()->blinks = character_.body.eyes;
}

// ---- what it does

void CharacterStage::ShowBase(CharacterMotion::Slot slot) {
  // Marked here and not in the click handler, because Play and Say switch the base as well.
  for (size_t i = 0; i < Bases.size(); ++i) bases_[i]->SetSelected(Slots[i] == slot);
  preview_->ShowBase(slot);
}

void CharacterStage::Play(const std::string& motion) {
  ShowBase(CharacterMotion::Standing);
  preview_->Play(motion);
}

// The arguments are copies, since this runs on after the caller has returned; the chosen variant
// is a reference into that copy of the phrase.
Task<> CharacterStage::Say(CharacterPhrase phrase, size_t variant, std::string language) {
  constexpr float Lingers = 0.4f;  // seconds
  if (!support_ || variant >= phrase.variants.size()) co_return;
  // Tells the latest call from earlier ones. If a second phrase starts while the first waits,
  // said_ is 2 and the first holds 1, so the first leaves the bubble to the second.
  const int number = ++said_;
  const PhraseVariant& said = phrase.variants[variant];
  const std::string words = said.text.Get(language);
  ShowBase(CharacterMotion::Standing);
  words_->SetText(words.empty() ? QueltLoc::Get("characters.phrases.noWords") : words);
  bubble_->node().SetActive(true);
  const float seconds = co_await QueltSpeech::Say(preview_->Body(), {.text = said.text,
                                                                     .voice = said,
                                                                     .gesture = phrase.gesture,
                                                                     .language = language,
                                                                     .mouth = character_.body.mouth,
                                                                     .spatial = false,
                                                                     .above = std::nullopt});
  // Speech of 2 seconds keeps the bubble for 2.4.
  co_await RealSeconds(seconds + Lingers);
  if (!Ended() && number == said_ && bubble_) bubble_->node().SetActive(false);
}

// ---- its picture

// Whatever it does at this moment, on the picture it stands there with open eyes and a closed mouth.
std::string CharacterStage::Photograph() {
  constexpr int Width = 300, Height = 225;
  // An empty result means no picture for now; the studio then leaves its noted look as it was and
  // can try again.
  if (!support_ || !preview_ || !preview_->Body()) return "";
  Node& body = *preview_->Body();
  for (const QueltCharacterBody::Names names : {QueltCharacterBody::Names(QueltCharacterBody::MouthNames),
                                                QueltCharacterBody::Names(QueltCharacterBody::BlinkNames)}) {
    for (const QueltCharacterBody::Shape& shape : QueltCharacterBody::Shapes(body, names))
      QueltCharacterBody::SetShape(shape, 0);
  }
  const Own<Humanoid>& person = body.Below<Animator>()->body();
  // The pose is written straight onto the body, and the picture follows in the same call without a
  // wait, so the motion being played has no turn in between.
  PoseHandler(person, body).Write(Idle(0).Finish(*person));
  const PersonPictures::Place camera = PersonPictures::Before(body);
  const std::vector<uint8_t> file =
      preview_->stage()->Photograph(Width, Height, camera.aside, camera.above, camera.away).EncodePng();
  return {file.begin(), file.end()};
}

}  // namespace Quelt::Creator
