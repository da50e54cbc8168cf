#pragma once
#include "app/network/NetView.h"
#include "app/network/poses/AuthoredPoseTracker.h"
#include "base/PerRun.h"

class Body;

// Keeps a thing in the same place for everybody in the room: its owner says where it is, the others follow. Also knows
// where its makers have put it, while play carries it about.
class QueltNetworkTransform final : public Component {
 public:
  using EditPose = Quelt::Editing::EditPose;

  QueltNetworkTransform() = default;
  QueltNetworkTransform(const QueltNetworkTransform& other) : Component(other) {}  // a copy has a place of its own

  // ---- who may move it
  bool HasAuthority() const;
  Event<> AuthorityChanged;   // told in the frame after; also when the line drops and comes back
  bool Personal = false;      // each player has a copy of their own, except while editing
  bool PersonalPose = false;  // this device moves it for its player alone
  bool KeepsOwnCopy() const;
  bool KeepsOwnPose() const { return PersonalPose || KeepsOwnCopy(); }
  static inline PerRun<bool (*)()> EditingNow;  // none: nobody edits

  // ---- moving it
  // For good, as its makers do: from there it goes on, and that is what is saved. Nothing without authority.
  void MoveTo(Vector3 position, Quaternion rotation, Vector3 scale) { MoveTo({position, rotation, scale}); }
  void MoveTo(const EditPose& pose) { MoveInPlay(pose, pose); }
  // The same while play has it elsewhere, and its makers change only a part of its pose: it belongs `home`.
  void MoveInPlay(const EditPose& pose, const EditPose& home);
  static inline PerRun<Event<QueltNetworkTransform&>> Moving;  // somebody here is about to do so
  // Play says this just before it moves the thing, and then sets the pose of the node. Also on devices that don't own
  // it: each saves where it belongs.
  void MarkDisplaced();
  bool IsDisplaced() const { return tracker_.IsDisplaced(); }
  EditPose AuthoredPose() const { return tracker_.Resolve(Now()); }
  // Every device moves it by itself and in step: nothing is said and nothing followed, unless somebody holds it.
  bool Driven() const { return driven_ > 0; }
  void SetDriven(bool driven);  // by each who drives it: once when they begin, once when they end
  void GoHome();                // ends what play has made of its place, if it is ours
  void GoHomeHere();            // the same where only the player here sees it elsewhere
  // The same for its body: it doesn't fall meanwhile, whoever takes it, lets it go or gets it.
  void SetCarried(bool carried);
  bool FallsWhenFree() const { return body_ && !(free_ && free_->kinematic); }
  bool PlacedByOthers() const {
    return home_.byOthers;
  }  // somebody else who makes the space has moved it since it came
  // The room has said where it is, or it was moved here. What was saved of its pose is older.
  bool KnowsPose() const { return here_.known; }
  // Its record came: it belongs there, unless its makers have said something newer.
  void BelongsAt(const EditPose& saved);

  // ---- holding it
  bool IsHeld() const { return here_.held; }  // by whoever owns it
  void SetHeld(bool held);                    // by us. It doesn't fall, and the room gives it to nobody else.
  void RememberBodyState(bool usesGravity, bool isKinematic);  // how its body is while nobody holds it

  bool SharesView = false;  // others write into the same stream, so that something must always be said

  void OnCreate() override;
  void OnFrame() override;
  void OnMoved() override { here_.touched = true; }
  void OnDestroy() override;

  // Tells newcomers, and everybody after a dropped line, where things are.
  static void Hook();

 private:
  enum Flag : uint8_t {
    HasPosition = 1,
    HasRotation = 2,
    HasScale = 4,
    Held = 8,
    Displaced = 16,
    Settled = 32,
    Parity = 64
  };
  static constexpr int StateRepeats = 3, SettleTicks = 2;

  void PutHome();
  void Write(RoomList& values);
  void Read(StreamReader& values, const SentBy& by);
  void RpcFrozenPose(Vector3 position, Quaternion rotation, Vector3 scale, const SentBy& by);
  void RpcCurrentPose(Vector3 position, Quaternion rotation, Vector3 scale, bool held, const SentBy& by);
  void RPC_Set_Object_Pose(Vector3 position, Quaternion rotation, Vector3 scale, const SentBy& by);
  bool BelongsWhereWePutIt() const;
  void KeepInRoom();
  void TellHome();
  bool AwaitsAnswer();
  bool SpeaksForIt(const SentBy& by) const;
  EditPose Now() const;  // where it is, or is on its way to
  void HearHome(bool displaced, const EditPose& home, const SentBy& by);
  bool InRoom() const;
  bool InStep() const { return Driven() && !here_.held; }
  bool OwnerAway() const;
  void Adopt();
  void TellNewcomer(const RoomPlayer& player);
  void SendFrozen(const RoomPlayer* one = nullptr);  // none: to all others

  void SetTarget(const EditPose& pose);  // from now on it goes there
  void Rest();                           // follows nothing, where it is now
  void Put(const EditPose& pose);
  bool Follows() const;  // on its way to where its owner has put it
  void Follow();
  void TakeOver();
  void WatchPhysics();
  void TakeHeld(bool held);
  void ApplyHeldToBody();

  Ref<NetView> view_;
  Ref<Body> body_;
  Quelt::Editing::AuthoredPoseTracker tracker_;

  // How it is on this device.
  struct Here {
    bool known = false;           // the room has said where it is, or it was moved here
    bool touched = false;         // something has moved it since it was put somewhere
    bool held = false;            // by its owner
    bool holding = false;         // by us, as soon as it is ours
    bool simulated = false;       // its body moved freely in the last frame
    bool apart = false;           // its player alone saw it here in the last frame
    std::optional<bool> wasOurs;  // in the last frame; none: there was none
  } here_;

  // Where its owner has put it last, and whether it is there on this device.
  enum class Way : uint8_t { Unknown, Following, There };
  Way way_ = Way::Unknown;
  EditPose target_;
  uint64_t heardAt_ = 0;  // when its owner last moved it. Calls wait for the element's record, and may be older.

  // What the others have heard from us.
  struct Told {
    std::optional<EditPose> pose;  // none: it has to be said anew
    bool displaced = false, held = false, parity = false;
    int repeats = 0, settles = 0;  // how often that is still to be said
  } told_;

  // Where its makers have put it.
  struct Home {
    uint64_t at = 0;        // when they said so; 0: its record says it
    bool streamed = false;  // with a stream, which doesn't say when it was said
    bool byOthers = false;
    bool unanswered = false;  // we did so without a line, and the room has yet to say whose word counts
  } home_;
  struct Ours {
    EditPose home;
    double at = -1;     // when the room is told, once the thing rests; below 0: not at all
    bool told = false;  // it was told already
  } ours_;              // where we have put it

  int driven_ = 0, carried_ = 0;  // by how many
  struct FreeBody {
    bool gravity, kinematic;
  };
  std::optional<FreeBody> free_;  // its body while nobody holds it
};
