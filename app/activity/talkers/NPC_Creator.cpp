/*
 * Runs a character that talks to whoever comes near. Place sends its data with the spawn, and
 * OnSpawned reads and trims that before the avatar loads. From then on OnFrame watches the
 * distance of the person here and starts TalkQueue when they step inside the radius; the queue
 * hands its messages to Talk, which waits each one out or breaks off when they leave. The
 * coroutines hold a Ref to the component and look at it after waiting, since it may be gone by
 * then.
 */
#include "app/activity/talkers/NPC_Creator.h"

#include "app/activity/characters/QueltCharacterFace.h"
#include "app/activity/characters/QueltCharacterPlate.h"
#include "app/activity/characters/QueltSpeech.h"
#include "app/activity/motions/CharacterMotion.h"
#include "app/network/BundleSpawner.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "app/people/avatars/TopOfHead.h"
#include "app/people/players/MyFeet.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/room/map/MapBlip.h"
#include "base/Random.h"
#include "base/Text.h"
#include "content/people/FaceExpression.h"
#include "engine/scene/AskWhileWanted.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {
constexpr size_t MostMessages = 50;
constexpr float PlateOver = 0.24f;  // metres over the head
}  // namespace

void NPC_Creator::Build(Node& node) {
  node.name = "NPC";
  node.Add<NetView>();
  node.Add<NPC_Creator>();
}

Task<Ref<Node>> NPC_Creator::Place(NPC_Data data, Vector3 place, float heading) {
  BundleSpawner* spawner = BundleSpawner::Instance.Get();
  if (!spawner) co_return nullptr;
  co_return co_await spawner->SpawnObject(Template, place, Quaternion::Around(Up, heading),
                                          RoomList{Record::Write(data)});
}

// Anybody could have sent it.
void NPC_Creator::OnSpawned(NetView& view) {
  const RoomList& with = view.view().createdWith;
  Reading<NPC_Data> read = Record::Read<NPC_Data>(with.empty() ? "" : with[0].Or<std::string>(""));
  // Without readable data no avatar is loaded, so OnFrame has nothing to do.
  if (!read) return Log::Warning("[NPC] Can't read who that is: " + read.why);
  npcData = *std::move(read);
  // The limits are applied on arrival, so they hold whatever the sender did.
  npcData.npc_Name = Text::Cut(npcData.npc_Name, LongestName);
  if (npcData.messages.size() > MostMessages) npcData.messages.resize(MostMessages);
  for (NPC_Message& message : npcData.messages) message.message = Text::Cut(message.message, LongestMessage);
  node().name = "NPC_" + npcData.npc_Name;
  if (npcData.showInMap) MapBlip::AddBlip(node());
  SetupAvatar().Forget();
}

Task<> NPC_Creator::SetupAvatar() {
  const Ref<NPC_Creator> self(this);
  const Ref<Node> avatar = co_await AskWhileWanted(
      [&] { return QueltAvatarLoader::LoadAsync(npcData.avatarURL, node()); }, [&] { return static_cast<bool>(self); });
  if (!self || !avatar) co_return;
  avatar_ = avatar;
  QueltCharacterBody::Fit(*avatar, Height);
  CharacterMotion::Of(*avatar).SetBase(CharacterMotion::Talking, "anim:talk_hands");
  avatar->Add<QueltCharacterFace>();
  plate_ = QueltCharacterPlate::Make();
  plate_->Show(npcData.npc_Name, "");
}

float NPC_Creator::Away() const {
  const std::optional<Vector3> feet = MyFeet();
  // With no feet to measure from, the distance is endless, which counts as out of any finite
  // radius.
  return feet ? Distance(*feet, node().position()) : INFINITY;
}

void NPC_Creator::OnFrame() {
  if (!avatar_) return;
  if (plate_) plate_->Place(TopOfHead::Of(*avatar_).value_or(node().position() + Up * Height), PlateOver);
  const bool near = Away() <= npcData.talkDetectionRadius;
  // Starts on the step from outside to inside, not while somebody stays. near_ is updated during a
  // talk too, so whoever returns before it ends has to leave and come again to start another.
  if (std::exchange(near_, near) == near || !near || talking_) return;
  TalkQueue().Forget();
}

Task<> NPC_Creator::TalkQueue() {
  constexpr float Pause = 1;  // seconds between two messages
  const Ref<NPC_Creator> self(this);
  // A copy, so that the list stays valid across the waits, even if the component goes.
  const std::vector<NPC_Message> messages = npcData.messages;
  // Also keeps the random pick below from asking for a number under 0.
  if (messages.empty()) co_return;
  talking_ = true;
  if (auto* face = avatar_->Get<QueltCharacterFace>())
    face->lookAt = PlayerNetworkSetup::Instance ? PlayerNetworkSetup::Instance->head() : nullptr;
  if (npcData.npc_messages_order == NPC_Data::Random) {
    co_await Talk(messages[Random::Shared().Below(static_cast<uint32_t>(messages.size()))]);
  } else {
    for (size_t i = 0; i < messages.size(); ++i) {
      if (i > 0) co_await Seconds(Pause);
      // The component is tested first, as Talk can't be called on one that went during the pause.
      // A false from Talk drops the remaining messages.
      if (!self || !co_await Talk(messages[i])) break;
    }
  }
  if (!self) co_return;
  talking_ = false;
  // The avatar may have gone while the component stayed, so it is looked up anew.
  if (auto* face = avatar_ ? avatar_->Get<QueltCharacterFace>() : nullptr) face->lookAt = nullptr;
}

Task<bool> NPC_Creator::Talk(NPC_Message message) {
  const Ref<NPC_Creator> self(this);
  if (!avatar_) co_return false;
  // The number comes with the data, so it is held between 0 and Gestures - 1.
  QueltSpeech::Line line{
      .gesture = "talk" + std::to_string(std::clamp(message.animation, 0, NPC_Message::Gestures - 1)),
      .above = Height + PlateOver + 0.2f};
  line.text.Set(npcData.npc_Language == NPC_Data::Fr ? "fr" : "en", message.message);
  FaceExpression::Of(*avatar_).Show(static_cast<FaceExpression::Mood>(message.expression));
  const float seconds = co_await QueltSpeech::Say(avatar_, std::move(line));
  for (float passed = 0; self && avatar_ && passed < seconds; passed += Clock::Delta()) {
    // The larger radius counts: with 3 m to hear and 5 m to detect, speech goes on up to 5 m. With
    // 3 m alone, somebody who set it off at 4 m would hush it at once.
    if (Away() > std::max(npcData.hearRadius, npcData.talkDetectionRadius)) {
      QueltSpeech::Hush(*avatar_);
      break;
    }
    co_await NextFrame();
  }
  if (!self || !avatar_) co_return false;
  FaceExpression::Of(*avatar_).Show(FaceExpression::Neutral);
  // Measured again at the end, so TalkQueue also stops when they left just as the message ran out.
  co_return Away() <= std::max(npcData.hearRadius, npcData.talkDetectionRadius);
}

void NPC_Creator::OnDisable() {
  // The plate has a node of its own, which is removed here along with the character.
  if (plate_) Destroy(plate_->node());
}

}  // namespace Quelt::Creator
