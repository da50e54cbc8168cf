/*
 * Takes and keeps portraits of people by their look and mood. Known hands out a picture that is
 * there or on its way, or starts a new one behind the latest, so that the stages work one after
 * another. A neutral taking gives two pictures, the whole person and the face, while other moods
 * give the face alone. The functions at the end choose between these portraits and a picture that
 * the definition brings along.
 */
#include "app/activity/characters/PersonPictures.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/motions/MotionStage.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "app/people/players/QueltAvatarPortrait.h"
#include "base/PerRun.h"
#include "base/data/Hash.h"
#include "content/motions/Standing.h"
#include "engine/animation/Animator.h"
#include "engine/device/Texture.h"
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

struct Portraits {
  Own<Sprite> whole, face;
};
using Taking = Task<Portraits>;
using Mood = PersonPictures::Mood;
// Keeps the tasks rather than their pictures, so whoever asks while one is being taken waits for
// the same one.
PerRun<std::map<std::pair<std::string, Mood>, Taking>> pictures;
PerRun<Taking> latest;

// How somebody looks into the camera: calm, and each in their own way.
struct Manner {
  std::initializer_list<std::pair<const char*, float>> face;  // percent of each shape
  float turned, tilted;                                       // degrees; of the head, to its left
};
const Manner Manners[] = {{{{"mouthSmile", 60}}, 0, 0},
                          {{{"browInnerUp", -20}, {"mouthLeft", 35}}, -12, 0},
                          {{{"mouthSmile", 90}, {"browInnerUp", 30}}, 4, 7},
                          {{{"eyeWideLeft", 55}, {"eyeWideRight", -25}, {"mouthLeft", 60}}, 8, -3},
                          {{{"mouthSmile", 45}, {"eyeWideLeft", -25}, {"eyeWideRight", -25}}, -8, -6},
                          {{{"mouthSmile", 40}, {"eyeWideLeft", 30}, {"eyeWideRight", 30}}, 12, 4},
                          {{{"browInnerUp", -35}, {"eyeWideRight", 25}}, -4, -2},
                          {{{"mouthSmile", 100}, {"eyeWideLeft", 25}, {"eyeWideRight", 25}}, -14, 6}};

// Those whom the studio offers side by side all differ.
const Manner& MannerOf(const std::string& look) {
  for (size_t i = 0; i < CharacterPresets::All.size(); ++i) {
    // By place in the list: the eight manners go round, so the ninth look would get the first one
    // again.
    if (CharacterPresets::UrlOf(CharacterPresets::All[i]) == look) return Manners[i % std::size(Manners)];
  }
  // Other looks get theirs from the first byte of their hash, so the same look always has the same
  // manner. A byte of 43 gives 43 % 8, manner 3.
  return Manners[static_cast<uint8_t>(Hash::Sha1(look)[0]) % std::size(Manners)];
}

void Show(const Manner& manner, Node& body) {
  for (SkinnedRenderer* skin : body.AllBelow<SkinnedRenderer>()) {
    for (const auto& [shape, percent] : manner.face) skin->SetWeight(shape, percent);
  }
  Node& head = *body.Below<Animator>()->Bone(HumanBone::Head);
  // Put in front of the head's own rotation, these turns add to the pose instead of replacing it.
  // The pose must therefore be written before.
  head.SetRotation(Quaternion::Around(Up, manner.turned) * Quaternion::Around(body.forward(), manner.tilted) *
                   head.rotation());
}

Own<Sprite> ToSprite(Pixels picture) {
  return ::Make<Sprite>(::Make<Texture>(std::move(picture), TextureOptions{.mips = true}));
}

// The whole is only taken of who is in no mood.
Taking Take(std::string look, Mood mood, Taking before) {
  if (before) co_await std::move(before);
  const auto stage = ::Make<MotionStage>();
  // Has to come before Load, which moves `look` away. The reference stays good, as it points into
  // the fixed table.
  const Manner& manner = MannerOf(look);
  if (!co_await stage->Load(std::move(look), PersonPictures::Size, PersonPictures::Size)) co_return Portraits();
  co_await NextFrame();  // each part takes a while: none shares a frame with another
  // The body is asked for again after the frame, for it may be gone although Load succeeded.
  if (!stage->Body()) co_return Portraits();
  Node& body = *stage->Body();
  const Own<Humanoid>& person = body.Get<Animator>()->body();
  PoseHandler(person, body).Write(Idle(0).Finish(*person));
  // Asked for before Show below gives face and head their manner; this picture gets the mood
  // instead.
  const Own<RenderTarget> face = QueltAvatarPortrait::Face(body, body.Get<Animator>(), FaceDisc::Wall,
                                                           PersonPictures::Size, {.mood = mood, .share = 1});
  if (mood == Mood::Neutral) {
    Show(manner, body);
    const PersonPictures::Place camera = PersonPictures::Before(body);
    stage->Draw(camera.aside, camera.above, camera.away);
  }
  for (int i = 0; i < 3; ++i) co_await NextFrame();  // until it is painted: reading it sooner would hold up everything
  if (!face) co_return Portraits();
  if (mood != Mood::Neutral) co_return Portraits{nullptr, ToSprite(Device::Read(*face))};
  Pixels picture = stage->Taken();
  if (picture.rgba.empty()) co_return Portraits();
  co_return Portraits{ToSprite(std::move(picture)), ToSprite(Device::Read(*face))};
}

Taking Known(std::string look, Mood mood) {
  const auto known = pictures->find({look, mood});
  // A finished try without a face counts as failed and isn't handed out again, so the next who
  // asks starts a new one.
  if (known != pictures->end() && (!known->second.Done() || known->second.Result().face)) return known->second;
  // Waiting for `latest` makes a queue: the third waits for the second, which waits for the first.
  // `look` is copied here because it is still needed as the key.
  const Taking taking = Take(look, mood, latest);
  latest = taking;
  return pictures.Get()[{std::move(look), mood}] = taking;
}

}  // namespace

PersonPictures::Place PersonPictures::Before(Node& body) {
  constexpr float Aside = -16;  // degrees; there the lamp is, so nothing of the face is in shade
  constexpr float Usual = 1.5f, Above = 0.12f, Away = 1.3f;  // metres; for a head that begins so high
  // Everything scales with the height at which the head begins. At 1.5 m the camera is at 1.62 m
  // and 1.3 m away; at 0.75 m it is at 0.81 m and 0.65 m away, so small people fill the picture
  // just as well.
  const float neck = body.Below<Animator>()->Bone(HumanBone::Head)->position().y - body.position().y;
  const float size = neck / Usual;
  return {Aside, neck + Above * size, Away * size};
}

Task<Own<Sprite>> PersonPictures::Of(std::string look) {
  co_return (co_await Known(std::move(look), Mood::Neutral)).whole;
}

Task<Own<Sprite>> PersonPictures::FaceOf(std::string look, Mood mood) {
  co_return (co_await Known(std::move(look), mood)).face;
}

void PersonPictures::Prepare() {
  for (const std::string_view preset : CharacterPresets::All) Of(CharacterPresets::UrlOf(preset)).Forget();
}

FaceDisc::Picture PersonPictures::For(const CharacterDef& who) {
  // The lambdas hold copies of the link or the look, so they may be called after `who` has ended.
  if (!who.thumb.empty()) return [link = who.thumb] { return CreatorPictures::Get(link); };
  return [look = who.body.File()] { return Of(look); };
}

FaceDisc::Picture PersonPictures::FaceFor(const CharacterDef& who, Mood mood) {
  const std::string body = who.body.File();
  // For other bodies the mood is dropped, and they get the same picture as from For.
  if (!body.starts_with(QueltAvatarDefaults::AvatarUrl)) return For(who);
  return [body, mood] { return FaceOf(body, mood); };
}

FaceDisc::Picture PersonPictures::Face(const std::string& name, FaceDisc::Looks looks) {
  const QueltCharacter* character = QueltCharacter::Get(name);
  // Without a character or its definition the picture is an empty function, which callers have to
  // expect.
  if (!character || !character->Def()) return {};
  const auto* worn = character->Body() ? character->Body()->Get<FaceExpression>() : nullptr;
  return FaceFor(*character->Def(), worn && looks == FaceDisc::Looks::AsInRoom ? worn->Shown() : Mood::Neutral);
}

}  // namespace Quelt::Creator
