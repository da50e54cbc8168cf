#pragma once
#include "app/activity/characters/QueltCharacter.h"

namespace Quelt::Creator {

// The behaviour of a character: it looks at people, strolls between points, follows, greets who comes near, and waits
// for who stands in its way. One device decides that, and tells it by moves and values of the room; each turns the head
// and the body by itself.
class QueltCharacterLife final : public Component {
 public:
  static constexpr float HeadReach = 60;  // degrees: beyond that the body turns as well

  struct Person {
    int32_t actor = 0;
    RoomPlayer* player = nullptr;  // none outside a room
    Vector3 place;
  };

  void OnCreate() override;
  void OnFrame() override;
  void OnLateFrame() override;
  void OnDisable() override;

  static void Boot();

 private:
  float Away(const Person& person) const;  // over the ground
  void Think();
  std::vector<Person> People() const;
  void ChooseLook(const std::vector<Person>& people, const std::optional<QueltCharacter::Following>& following);
  void FollowOn(const QueltCharacter::Following& following);
  void Stroll(const std::vector<Person>& people);
  bool WaitsForPeople(const std::vector<Person>& people);
  void Greet(const std::vector<Person>& people);
  std::string Met() const;
  bool HasMet(const Person& person) const;
  void Meet(const std::vector<Person>& people);
  void NoteSaid(const std::string& phrase);
  void FetchVoices();
  void NoteNear();
  Node* LookTarget() const;
  void TurnBody(const Node* target);

  Ref<QueltCharacter> character_;
  double nextThought_ = 0, nextFollow_ = 0, nextGreeting_ = 0, passUntil_ = 0;
  std::optional<double> nextStroll_;  // none: it has yet to be planned
  std::optional<Vector3> followedTo_;
  std::optional<int32_t> look_;    // at whom: a player's number
  const void* fetched_ = nullptr;  // for which definition the voices are here
  bool wasBusy_ = false, near_ = false;
  float bodyYaw_ = 0;  // to the right of where the element looks
};

// With which character the person here could talk now.
class QueltCharacterTalk {
 public:
  static QueltCharacter* Near();
  static inline PerRun<Event<QueltCharacter&, bool>> NearChanged;
  static void Update(QueltCharacter& character, bool near);
};

}  // namespace Quelt::Creator
