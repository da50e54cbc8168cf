#pragma once
#include <optional>

#include "app/network/hub/QueltCreatorNet.h"
#include "base/AnyOf.h"
#include "base/Task.h"

namespace Quelt::Creator {

class CutsceneView;

// Shows films of the space: to everybody, also to who comes in the middle, or to some people.
//
//   CutscenePlayer::Play("Opening");
//   co_await CutscenePlayer::UntilEnded("Opening", cancel);
//
// The room's value "cs" says which film everybody sees, since when, and how far its deeds are: what its characters do,
// and its music. The device that decides does them, so the next one can go on. Each device shows the film by the room's
// clock. What some people alone see is run by the device that has started it.
class CutscenePlayer {
 public:
  using People = std::optional<std::vector<RoomPlayer*>>;  // none: everybody, also those who come later
  struct RoomFilm {
    std::string id;
    int64_t t0 = 0;   // the room's clock when it begins, in milliseconds
    float done = -1;  // of what begins up to then, in seconds, everything is done
    FIELDS(id, t0, done)
    bool operator==(const RoomFilm&) const = default;
  };
  static constexpr const char* RoomKey = "cs";
  static constexpr int64_t Lead = 150;  // milliseconds until it begins, so that all begin together

  // Plays a film, named by its id or title. Returns its length in seconds; 0: there is no such film.
  static float Play(std::string_view film, const People& people = {});
  static void StopForEveryone();  // asks for it where another device decides
  static bool IsPlaying(std::string_view film);
  static Task<> UntilEnded(std::string film, Cancel cancel = {});  // one that was just started here

  // ---- on this device
  static std::string_view Watching();                           // the id of the film; empty: none
  static bool ScreenUp();                                       // it is on a screen before who wears a headset
  static inline PerRun<Event<const std::string&, bool>> Ended;  // its id. It was started here. True: it was cut short
  static inline PerRun<Event<const std::string&>> Skipped;      // by who plays here, for themselves
  // A film for everybody has ended: raised on every device, with a text that is the same on all of them and never
  // repeats.
  static inline PerRun<Event<const std::string&, const std::string&>> EndedForAll;
  static inline PerRun<Event<const std::string&>> EndedForSome;  // started here

  // Until then a film for everybody doesn't begin: people still read something.
  static inline PerRun<AnyOf<>> Waits;

  static void Boot();
  static void Tick();  // in each frame

 private:
  friend class CutsceneView;
  static void AskSkip(CutsceneView& view);
  static void Done(CutsceneView& view, bool skippedHere);
};

}  // namespace Quelt::Creator
