#pragma once
#include <string_view>

#include "app/interface/cover/QueltLoadingScreen.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"

class PersistentLoadingCamera;

namespace Quelt::UI {

// Hides the world while the program enters a space, leaves one or puts a room together, and says how far it is.
// When nothing has moved for too long it gives the screen back.
class QueltLoadingCover {
 public:
  static constexpr float GiveUpAfterSeconds = 75;
  static constexpr float DownloadShare = 0.35f, FetchingShare = 0.8f;  // of the bar, without and with files to fetch
  static inline PerRun<bool> IsShowing{false};  // others then leave clicks on the world and heavy work alone

  static void Show(std::string_view statusKey);
  static void Hide();
  // For long waits with an owner, who calls Keep all along and Drop at the end.
  static void Hold(std::string_view statusKey);
  static void Keep();
  static void Drop();

  static void Say(std::string_view statusKey);
  static void SayLeaving();  // what was counted so far is over
  // Below 0: nobody knows how long it takes.
  static void Progress(float amount);
  static void Downloading(float amount);
  static float DownloadingValue(float amount);  // where it stands on the bar
  static void Assembling(float amount);
  static void SetCounting(bool counting);
  static QueltLoadingScreen* Screen();

  // Takes somebody home whose entry stands still; false if none is under way.
  static inline PerRun<AnyOf<>> giveUpEntry;

 private:
  struct State;
  static State& Now();
  static void EnsureBar(Node& screen);
  static void Quiet(bool hush);
  static void ResetBands();
  static void StopWatching();
  static Routine GiveUp(PersistentLoadingCamera& camera);
  static void HandBack();
};

}  // namespace Quelt::UI
