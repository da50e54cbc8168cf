#pragma once
#include <cstdint>
#include <mutex>
#include <string>
#include <unordered_map>

// How often somebody may guess passwords and codes: a few times at one thing, more often at many, and again as time
// goes by.
class Guesses {
 public:
  static constexpr int Tries = 5, TriesAtAll = 60;  // each within so many seconds:
  static constexpr int OfAnAddress = 600;           // at all: a whole school may have one address
  static constexpr double Pause = 60;               // seconds
  static constexpr int FromEverywhere = 100;        // at one account, within an hour
  static constexpr double Hour = 3600;

  class Try {
   public:
    void Right();  // it was no guess

   private:
    friend class Guesses;
    Try(Guesses& guesses, size_t one, size_t all) : guesses_(guesses), one_(one), all_(all) {}
    Guesses& guesses_;
    size_t one_, all_;
  };
  // Notes a request for a scene that isn't there. After too many, the person is trying one number after the other,
  // and `CheckMisses` refuses whatever is asked next. Only scenes count: what others name in a room, each device there
  // asks for, and nobody may keep the others out in that way.
  void Missed(int64_t person);
  void CheckMisses(int64_t person);
  static constexpr int Misses = 300;
  // Counts before anything is compared, so that many at once count as well. Throws a Refusal of 429 when it is one too
  // many. `who` is an account where there is one, else an address, which has more tries at all.
  Try Begin(const std::string& what, const std::string& who, int atAll = TriesAtAll);
  // Counts those of all askers together, since somebody may have many addresses.
  Try BeginFromEverywhere(const std::string& what);
  // The same for what is no guess, but troubles somebody: a letter.
  void Count(const std::string& what, int most, double seconds);
  static constexpr double Day = 24 * Hour;

 private:
  struct Made {
    double tries = 0, last = 0;  // fewer with every second
    double pause = Pause;
  };
  static size_t MissesOf(int64_t person) { return std::hash<std::string>()("missed " + std::to_string(person)); }
  void Check(size_t key, int most, double now, double pause = Pause);  // under the lock
  void DropOld(double now);                                            // the same

  std::mutex lock_;
  std::unordered_map<size_t, Made> made_;  // under the lock
};
