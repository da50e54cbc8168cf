#pragma once
#include <map>

#include "app/activity/characters/CharacterDef.h"
#include "app/activity/paths/QueltMover.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/network/poses/EditPose.h"
#include "app/space/elements/PlacedFeature.h"
#include "app/space/physics/MovedInStep.h"
#include "base/AnyOf.h"

class Collider;
class QueltNetworkTransform;
class RoomPlayer;

namespace Quelt::Creator {

class QueltCharacterPlate;
class CharacterMotion;
class QueltPath;
class QueltPoint;
class ThingInfo;

// A character of the library, placed in a space. It has a body, a name over its head, and does what blocks, dialogues
// and films tell it: everybody in the room sees the same. What it does by itself is its QueltCharacterLife.
//
//   if (QueltCharacter* ada = QueltCharacter::Get("Ada")) ada->Say("p.hello");
class QueltCharacter final : public PlacedMarker<QueltCharacter, CharacterPlacement>, public IMover {
 public:
  static constexpr const char* TalkingKey = "dlw";              // of a player: with whom they talk
  static constexpr const char* GestureEffect = "character.do";  // of scripts
  static constexpr float TurnSpeed = 360;                       // degrees a second
  static constexpr float Walks = 0.01f;                         // metres a second; below that it stands

  // ---- those in this space
  static std::vector<QueltCharacter*> Present();
  static inline PerRun<Event<>> PresentChanged;                       // also when one has its body, or another one
  static inline PerRun<AnyOf<const QueltCharacter&>> NamedElsewhere;  // in a bubble, say: then its plate is away
  static void TalkingWith(const QueltCharacter* character);  // none: the person here talks with nobody any more

  std::string Name() const;
  bool Shown() const;
  using Definition = std::shared_ptr<const CharacterDef>;
  const Definition& Def() const { return *def_; }  // none until it is read
  Node* Body() const { return body_.Get(); }       // none until it is loaded
  Node* BodyHolder() const { return holder_.Get(); }
  Node& Head() const;  // or where it stands, while it has none
  CharacterMotion* Motion() const { return motion_.Get(); }
  bool IsGone() const { return gone_; }  // its library doesn't have it any more, or nobody answers
  const IdleLife* Idle() const;
  bool OwnCopy() const;  // each player has their own
  bool OwnHere() const;  // its pose and the way it looks are known on this device alone
  bool TalkedTo() const;
  bool IsAlive() const;      // it does things by itself; not while its makers are alone with it
  bool DecidesHere() const;  // this device says which
  bool IsWalking() const;
  bool Sits() const;

  // ---- what it is told. `run`: the script that tells it.
  Task<std::string> GoTo(Ref<QueltPoint> point, bool running = false, Audience audience = Audience::Everyone,
                         const ScriptRun* run = nullptr);  // the id of the move; empty: there is none
  Task<std::string> FollowPath(Ref<QueltPath> path, bool running = false, std::string repeat = {},
                               Audience audience = Audience::Everyone, const ScriptRun* run = nullptr);
  void Stop();
  void Follow(const RoomPlayer* player, float distance);
  void Follow(const Node& thing, float distance);
  void StopFollowing();
  void Face(Vector3 place);
  void Pose(const std::string& motion);  // empty: it stands as usual
  // Both answer how many seconds it takes; 0: nothing began, or it has no end.
  float Do(const std::string& gesture, const Audience& audience = Audience::Everyone, const ScriptRun* run = nullptr);
  float Say(std::string_view phrase, const Audience& audience = Audience::Everyone, const ScriptRun* run = nullptr);

  // ---- what others hear of it
  Event<> BodyReady;
  Event<QueltPoint&> OnArrived;
  Event<const std::string&> OnPathFinished, OnPhraseSaid;
  Event<RoomPlayer*> OnPlayerNear, OnBlocked;  // none outside a room

  double SpeakingUntil = 0;  // of the game's clock
  // Holds its look for the person here: at somebody, or at nobody in particular. A dialogue comes before a question,
  // and a film before both.
  enum class LookHolder : uint8_t { Question, Dialogue, Film };
  void HoldLook(LookHolder holder, Node* at) { (*looks_)[holder] = Ref<Node>(at); }
  void ReleaseLook(LookHolder holder) { looks_->erase(holder); }
  bool LookHeld() const { return !looks_->empty(); }
  Node* HeldLook() const { return LookHeld() ? looks_->rbegin()->second.Get() : nullptr; }
  struct Following {
    std::string target;  // "a:" and the number of a person, or "o:" and the key of a thing
    float distance = 1.5f;
    const RoomPlayer* Person() const;  // none if they aren't here
  };
  std::optional<Following> Follows() const;
  float RunPace() const;
  float WordsHeight() const;  // where what it says stands, in metres over its feet

  // ---- for who moves it
  float NormalSpeed() const override;
  void Began(bool personal) override;
  void Pose(const MovePlan::Pose& pose, float speed) override;
  void Ended(bool personal) override;
  void Hold(const std::string* motion) override;

  void Reload();  // its character was changed in the library
  void OnCreate() override;
  void OnShown() override;
  void OnHidden() override;
  void OnLateFrame() override;
  void OnDestroy() override;

  static void Boot();

 protected:
  void OnBlock() override { Reload(); }

 private:
  Task<> Load(int ticket);
  Task<bool> Appear(Definition def, int ticket);  // whether it has its body
  Task<bool> BuildBody(Definition def, int ticket);
  void MakeHolder();
  void Dress();
  void AddCollider();
  void PutAtStart();
  void HearRecord(std::string_view kind, RuntimeMadeObject&);
  void Stand();
  void ReadFace();
  void ForgetOrders(bool hereAlone);
  void TurnToFace();
  void TurnTo(float yaw);
  void ShowStandIn();
  void PlacePlate();
  void Follow(const std::string& target);
  static void ApplyGesture(const std::string& payload, const ScriptRun& cause);
  static void HearStop(Node& thing, const std::string& path, int stop, bool personal);
  static void HearFinished(Node& thing, const std::string& path, bool personal);

  Live<Definition> def_;
  Ref<Node> holder_, body_, shade_;
  Ref<CharacterMotion> motion_;
  Ref<QueltCharacterPlate> plate_;
  Ref<Collider> collider_;
  std::string built_;  // what the body was made from
  bool gone_ = false;
  bool awaitsStart_ = false;  // the point at which it begins isn't here yet
  int ticket_ = 0;            // of the newest load: older ones no longer count
  Live<std::map<LookHolder, Ref<Node>>> looks_;

  // ---- moving
  Live<std::optional<MovedInStep>> moved_;
  Quelt::Editing::EditPose home_;  // where it stands in the scene, while it begins at a point
  Vector3 before_;                 // where it was in the last frame of a move
  std::string holding_;            // a motion, at a stop
  std::string stands_;             // the motion that it stands with now
  std::optional<float> wanted_;    // which way it shall look
  // Of a copy that only one player sees.
  struct Private {
    std::string pose, follow;
    std::optional<float> face;
  } own_;

  Ref<Node> standIn_;  // what its makers see while it has no body
  std::optional<bool> standsIn_;
};

}  // namespace Quelt::Creator
