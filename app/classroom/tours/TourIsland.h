#pragma once
#include <optional>
#include <string_view>

#include "app/space/elements/RuntimeMadeObject.h"
#include "content/spaces/FurnishedSpace.h"

namespace Quelt::Tutorial {

// The island of the tour: its named places, and the pieces that people use there.
class TourIsland {
 public:
  static constexpr float TooLow = -8;  // metres

  static std::optional<FurnishedSpace::Place> Anchor(std::string_view name);
  static RuntimeMadeObject* Piece(std::string_view name);  // "TUT_Lantern"
  static std::string_view PieceId(std::string_view name [[clang::lifetimebound]]);
  static Node* ThingAt(std::string_view anchor);  // which one takes or presses there, if any
  static void NamePieces();                       // as people call them, so that blocks list them so

  // Looking at the island. Who is already there stays where they are, unless `always`.
  static void PutPlayerAtStart(bool always);
  static bool PlayerFell();

  static void AddTemplates();  // of the pieces
  static void HangPicture(Node& parent);
};

}  // namespace Quelt::Tutorial
