#pragma once
#include <functional>

#include "app/activity/stage/PresentBlock.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Task.h"

namespace Quelt::Creator {

// Shows the cards of a scene, tells its lines and plays its music, for everybody or for some. Each device shows them on
// its own PresentStage, as far as they have got when the news arrive.
//
//   QueltPresent::Card("card1");                                     // for everybody
//   co_await QueltPresent::CardAndWait("card1", people, run.Token);  // until it is over, or all have clicked it away
class QueltPresent {
 public:
  using People = std::optional<std::vector<RoomPlayer*>>;  // none: everybody

  // ---- the scene's cards, lines and pieces of music
  static const PresentBlock& Pieces();   // as they play
  static const PresentBlock& Editing();  // as editors show them: also what is still on its way into the scene
  // `QueltPresent::Change([&](PresentBlock& pieces) { pieces.cards.push_back(card); });` What others change meanwhile
  // in other pieces stays.
  static void Change(const std::function<void(PresentBlock&)>& change);
  static inline PerRun<Event<>> PiecesChanged;

  // ---- for others. Answers how many seconds it takes; 0: there is no such piece, or the card waits for a click.
  static float Card(const std::string& id, const People& people = {}, const std::string& run = {});
  static Task<> CardAndWait(std::string id, People people = {}, Cancel cancel = {});
  // With the page of the script that asks for it: when that is stopped, the view is clear again.
  static void Fade(Color colour, float seconds, bool towards, const People& people = {}, const std::string& page = {});
  static void TeleportWithFade(const std::string& target, const People& people = {});
  static float Narrate(const std::string& line, const People& people = {});
  static void Music(const MusicCue& cue);  // of the room: the device that decides changes it
  static std::string MusicNow();           // the track's id; empty: none

  // ---- on this device alone
  static Task<> SayHere(NarrationLine line, bool forceSubtitles = false);
  static void Hush();
  static void Duck(float seconds);                              // the music is low for a voice
  static inline PerRun<double> DuckUntil{0.0};                  // real time
  static float LengthOf(const NarrationLine& line);             // seconds
  static Color Colour(std::string_view text, Color otherwise);  // "#1E3A5F"
  // Something was shown here: "card" or "line" with its id; "music" with the action, ":" and the track.
  static inline PerRun<Event<const std::string&, const std::string&>> Happened;

  // ---- the clock that all in the room share, in milliseconds. It wraps after some weeks; ages stay right.
  static uint32_t Now();
  static int32_t Since(int64_t then);

  static void Boot();
};

}  // namespace Quelt::Creator
