#pragma once
#include <string>
#include <string_view>

// What a room waits for before people see it: whoever still has something to bring holds it closed.
class RoomOpening {
 public:
  // Holds the room closed as long as it lives, or until `End`. With a patience, in seconds, only so long after
  // everything else was there. `const RoomOpening::Wait wait("the scores");`
  class Wait {
   public:
    Wait() = default;
    explicit Wait(std::string_view what, double patience = 0) { Begin(what, patience); }
    Wait(const Wait&) {}  // a copy waits for nothing yet
    Wait& operator=(const Wait&) = delete;
    ~Wait() { End(); }
    void Begin(std::string_view what, double patience = 0);
    void End();
    bool waiting() const { return opening_ != 0; }

   private:
    friend class RoomOpening;
    std::string what_;
    double patience_ = 0;
    int opening_ = 0;  // none
  };

  static void Begin();  // of another room: what was awaited for those before no longer counts
  static bool Ready();  // asked when the rest of the room is there
  // For the log; empty if nothing is. A name that ends with "(s)" is told once, with how many there are.
  static std::string Missing();
};
