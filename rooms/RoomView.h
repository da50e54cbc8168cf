#pragma once
#include <deque>
#include <unordered_map>

#include "base/Event.h"
#include "rooms/Calls.h"

class RoomClient;

// The origin of a stream or a call.
struct SentBy {
  RoomPlayer* sender = nullptr;  // whose line it came on; none when he has left meanwhile
  uint64_t at = 0;               // milliseconds of the server's clock
  class RoomView* view = nullptr;
  bool play = false;  // a script or a game does it, or somebody who may not edit the space
  // Who said it, also if they have come back since with another number. Their own device has not heard it yet then.
  RoomPlayer* person = nullptr;
  double seconds() const { return static_cast<double>(at) / 1000; }
};

// Reads what an owner's observers wrote, in the same order. What is missing or of another type reads as nothing.
class StreamReader {
 public:
  explicit StreamReader(const RoomList& values) : values_(values) {}
  size_t left() const { return values_.size() - std::min(values_.size(), at_); }
  template <class T>
  T Next(T otherwise = {}) {
    return at_ < values_.size() ? values_[at_++].Or<T>(std::move(otherwise)) : otherwise;
  }

 private:
  const RoomList& values_;
  size_t at_ = 0;
};

// An object that all clients of a room know by the same number. Its owner streams its state; anybody may call
// what it answers to.
class RoomView final : public Object {
 public:
  explicit RoomView(RoomClient& client) : client_(client) {}
  ~RoomView() override;

  int32_t id() const { return id_; }  // 0: none yet
  void SetId(int32_t id);
  // A number of the scene, the same on every device. That two parts take the same one is a mistake in the program.
  void TakeFixed(int32_t id);
  RoomList createdWith;  // what came along with its creation

  int32_t owner() const;    // 0: nobody, the master decides
  int32_t creator() const;  // 0: it belongs to the scene
  bool IsMine() const;
  // Says who decides when somebody asks for an object.
  enum class Taking : uint8_t {
    OwnerAnswers,  // his client gives it away, or not
    RoomAnswers,   // whoever asks gets it, also while its owner is away, unless somebody holds it
    Free,          // the same, and whoever takes it doesn't wait for the answer
  };
  void SetTaking(Taking taking);
  Taking taking() const { return taking_; }
  void AskForIt();  // the answer is Given or Refused
  void GiveTo(int32_t actor);
  void Hold(bool held);      // as long as it is ours and we hold it, the room gives it to nobody else
  Event<RoomPlayer&> Asked;  // its owner hears who wants it
  Event<RoomPlayer*> Given;  // everyone hears who had it before
  Event<> Refused;           // who asked for it hears that somebody keeps it

  // The owner's observers write in the order in which they listen; nothing written, nothing sent.
  Event<RoomList&> Writing;
  Event<StreamReader&, const SentBy&> Reading;
  Calls calls;  // what it answers to

  template <class... Args>
  void Call(CallTo to, std::string_view name, const Args&... args) {
    Send(to, 0, name, RoomList{RoomValue(args)...});
  }
  template <class... Args>
  void CallOne(const RoomPlayer& player, std::string_view name, const Args&... args) {
    Send(CallTo::One, player.actor, name, RoomList{RoomValue(args)...});
  }
  void Send(CallTo to, int32_t actor, std::string_view name, RoomList arguments);
  // Those kept, whoever made them. What is called next by this name takes their place, if nobody has said something
  // newer than `saidAt`, by the clock that all in the room share. 0: now.
  void ForgetCalls(std::string_view name, uint64_t saidAt = 0);
  void ForgetAllCalls();
  // Back after a dropped line: what was called for everyone in order and kept, but never told by the room. If others
  // have said something newer of the same, theirs stays.
  void CallAgain();
  // Calls on return what was said while the line is down, in place of earlier calls by this name. `saidAt`: when; 0 is
  // now.
  void CallWhenBack(std::string_view name, RoomList arguments, uint64_t saidAt = 0);
  void DontCallAgain(std::string_view name);  // what others said holds ours
  bool IsUntold(std::string_view name) const;

 private:
  friend class RoomClient;
  RoomClient& client_;
  int32_t id_ = 0;
  Taking taking_ = Taking::OwnerAnswers;
  bool held_ = false;
  RoomList last_;    // what was streamed last
  int repeats_ = 0;  // how often that went out unchanged

  // A call that the room hasn't told yet. Alone: those of its name before it were to go.
  struct Untold {
    std::string name;
    RoomList arguments;
    bool alone;
    uint64_t at;  // when it was said
  };
  std::vector<Untold>::const_iterator FindUntold(std::string_view name, const RoomList& arguments) const;
  void ForgetHeard();
  // Whether it ran here before. Records are known by their hashes; ours by what they say.
  bool Heard(size_t record, bool ours, std::string_view name, const RoomList& arguments) const;
  void NoteHeard(size_t record, bool ours, std::string_view name, const RoomList& arguments, uint64_t at);
  std::vector<Untold> untold_;
  struct {
    std::string name;
    uint64_t saidAt = 0;
  } forgotten_;  // the calls that went last, and when that was said which takes their place
  // The calls of others that have run here, by name. The room keeps only the last of a call that repeats, so a few are
  // enough.
  static constexpr size_t MostHeard = 32;
  std::unordered_map<std::string, std::deque<size_t>> heard_;
};
