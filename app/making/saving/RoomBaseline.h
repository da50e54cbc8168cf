#pragma once
#include <map>
#include <set>

#include "app/backend/records/SceneDocument.h"
#include "base/Event.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "engine/scene/Component.h"
#include "rooms/wire/RoomValue.h"

class QueltNetworkTransform;
class RuntimeMadeObject;

// Remembers in the room how each element was before its makers changed it, until that is saved. So whoever saves, even
// somebody who came late, can tell what was changed here from what others have saved from another room.
class RoomBaseline final : public Component {
 public:
  static inline Only<RoomBaseline> Instance;
  static inline PerRun<Event<RuntimeMadeObject&>>
      Changing;  // by the person here: it, or what it is; not where it stands
  // As it was before; none where nobody here has changed it since the space was saved.
  std::shared_ptr<IQueltRecord> Before(const RuntimeMadeObject& element) const;
  std::shared_ptr<IQueltRecord> BeforeRemoval(const IQueltRecord& saved) const;
  void Settle(const std::set<std::string>& open);                   // all is saved but these
  static std::vector<std::string> OthersAt(const std::string& id);  // who has changed it too, by name
  bool HasOwn() const { return !noted_.empty(); }                   // the person here has changed something since
  static void LetGo();  // who leaves has nothing left to save, or doesn't want to: the room won't wait for them

  // As long as one of these lives, what changes is what others have saved.
  struct Quietly {
    Quietly() { ++quiet_.Get(); }
    ~Quietly() { --quiet_.Get(); }
    Quietly(const Quietly&) = delete;
  };

  void OnCreate() override;
  void OnFrame() override;

 private:
  const std::string* Known(const std::string& id) const;  // to the room: the record before
  std::string Kept(const std::string& id) const;          // the same as far as we know; empty where there is none
  void Hear(RuntimeMadeObject& element);
  void Keep(RuntimeMadeObject& element);
  void HearPlaced(RuntimeMadeObject& element);
  void NoteMe(const std::string& id);
  void HearMove(QueltNetworkTransform& thing);
  void HearRoom(const RoomTable& changes);
  void HearSaved();
  void HearLeft();
  void HearReturn();
  static void WaitAgain();  // they stayed after all, and go on working
  void Remember(const std::string& id, std::string before);
  void KeepRest(const std::string& id, const std::string& before);
  void ForgetAll();

  static inline PerRun<int> quiet_;
  std::map<std::string, std::string> told_;  // on their way to the room
  std::set<std::string> marked_;             // the room knows of them, or will
  std::set<std::string> noted_;              // the room knows that the person here has changed them, or will
  std::map<std::string, double> touched_;    // when they were changed here
  std::set<std::string> settled_;            // by us, as the room will say
  struct Unsure {
    double until;        // by then we know more
    std::string before;  // as it was saved; empty until that is read
  };
  std::map<std::string, Unsure> unsure_;   // changed here while somebody saved
  std::map<std::string, double> perhaps_;  // the room was told to remember these, which may not have changed after all
};
