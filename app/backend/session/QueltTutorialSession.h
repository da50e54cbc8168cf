#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/backend/records/SceneDocument.h"
#include "app/backend/session/TPSaver.h"
#include "base/PerRun.h"

namespace Quelt::Tutorial {

// The private room on an island in which newcomers try everything out. Whoever is there may change it, and nothing of
// it is ever saved; what it consists of comes with the program.
class QueltTutorialSession {
 public:
  static constexpr int SceneId = TPSaver::TourRoom;
  static constexpr std::string_view IslandScene = "TutorialIsland", ModeName = "Tutorial Mode",
                                    ContentPath = "QUELT/Tutorial/TutorialScene";
  static constexpr std::string_view PieceKeys[] = {"Tutorial/TUT_Switch", "Tutorial/TUT_Lantern",
                                                   "Tutorial/TUT_LampPost", "Tutorial/TUT_Armchair"};
  static inline PerRun<bool> Active{false};

  static bool InTourRoom();
  static bool BlocksSaving() { return InTourRoom(); }
  static bool GrantsEditing() { return InTourRoom(); }
  static bool IsTourScene(int id) { return id == SceneId; }

  static void Begin();
  static void End() { Active = false; }
  static void Hook();  // it ends when one is back on the home or the sign-in screen

  static TPTemplate LocalScene();
  static std::string PieceNameKey(std::string_view description);  // of its name; empty: it is none of the pieces
  static std::vector<std::string> AddressableKeys();              // of what must be here before one enters
  static void SayNothingSaved();
};

}  // namespace Quelt::Tutorial
