#pragma once
#include <optional>

#include "app/activity/paths/PathGeometry.h"
#include "base/Random.h"
#include "base/data/Record.h"

namespace Quelt::Creator {

// A move as the room knows it: a thing follows a path, or goes to a place. Every device plays it by itself, from the
// same moment of the room's clock, so that nobody needs to say where the thing is.
struct MoveState {
  static constexpr const char *Follow = "path", *GoTo = "goto";
  static constexpr float NoFace = -999;  // it keeps the way it looks

  struct Place;
  struct Stop;
  struct Numbers {  // how they are written: as lists of numbers
    static bool Read(Place& place, const Json& from, JsonRules& rules);
    static bool Read(Stop& stop, const Json& from, JsonRules& rules);
    static void Write(const Place& place, Json& to, JsonRules& rules);
    static void Write(const Stop& stop, Json& to, JsonRules& rules);
  };
  struct Place {
    Vector3 at;
    using JsonConverter = Numbers;
  };
  struct Stop : Place {
    float wait = 0, pace = 1, face = NoFace;  // seconds there, from there to the next, degrees
  };

  std::string kind = Follow, id = Secure::HexId().substr(0, 10);
  std::optional<std::string> path;
  double t0 = 0;  // when it began, in seconds of the room's clock
  float speed = 1.4f, pace = 1;
  std::string shape = "smooth", repeat = "once";  // or "loop" or "pingpong"
  std::vector<Stop> stops;                        // as it comes to them
  std::optional<int32_t> first;                   // of the path: where it begins, unless at its first stop
  std::vector<Place> lead;       // from where the thing stood to the first stop; all of the way to a place
  float lift = 0;                // above the ground
  float face = NoFace;           // once it has come to a place
  std::optional<double> paused;  // after so many seconds
  std::optional<double> until;   // when it goes on by itself, in seconds of the room's clock; none: when told
  std::optional<std::vector<std::optional<std::string>>> anims;  // of the stops: what it does while it waits there
  std::optional<std::string> endAnim;                            // the same at a place
  bool done = false;
  std::optional<int32_t> holder;  // who has taken it into their hand, which paused it
  std::optional<bool> stroll;     // nobody sent it: it went by itself
  FIELDS(Named("k", kind), id, path, t0, speed, pace, shape, Named("rep", repeat), stops, first, lead, lift, face,
         paused, until, anims, endAnim, done, Named("hold", holder), stroll)

  float Speed() const { return speed * pace; }
  bool PausedAt(double now) const { return paused && !(until && now >= *until); }
  double Elapsed(double now) const;
  std::string Write() const { return Record::Write(*this, Record::Blocks); }
  static std::optional<MoveState> Read(std::string_view text);
  // To the millimetre, halves to the even one.
  static float Rounded(float metres);
  static Vector3 Rounded(Vector3 place) { return {Rounded(place.x), Rounded(place.y), Rounded(place.z)}; }
};

// The timetable of a move: the legs to its first stop, then waiting and travelling from stop to stop.
class MovePlan {
 public:
  struct Step {
    enum Kinds : uint8_t { Lead, Wait, Part } kind;
    float start, duration;  // from the start of the move, or of one round
    int stop = -1;          // where it waits; where its span begins, in the order of the path; of a lead: its leg
    bool backwards = false;
    Vector3 at{};  // while it waits
    float face = MoveState::NoFace;
    float end() const { return start + duration; }
  };
  struct Pose {
    Vector3 position, heading = Forward;
    bool waiting = false;
    float face = MoveState::NoFace;
    const Step* step = nullptr;  // none: the plan is empty
  };
  struct Stage {
    int stop = -1, laps = 0;
  };

  static MovePlan Build(const MoveState& state);
  Pose At(double seconds) const;
  Stage Reached(double seconds) const;  // the stop it came to last in this round, and the rounds before
  float Progress(double seconds) const;
  bool repeats() const { return repeats_; }
  double Total() const;  // endless for one that repeats

 private:
  void Add(std::vector<Step>& steps, float& time, Step step, float duration);
  void AddLead(const std::vector<MoveState::Place>& places, float speed);
  void AddRound(const MoveState& state, float speed);
  float InRound(double seconds, int* laps = nullptr) const;
  Pose At(const Step& step, double inside) const;

  std::vector<Step> lead_, round_;
  std::vector<PathLine::Span> legs_;
  PathLine line_;
  float leadTime_ = 0, roundTime_ = 0;
  bool repeats_ = false;
};

}  // namespace Quelt::Creator
