#pragma once
#include "app/home/lists/QueltSpaceManager.h"
#include "base/Only.h"

class RoomJoinPhoton;

namespace Quelt::UI {

// A shelf with a few ready-made spaces, each time others, for those who have no spaces of their own yet.
class QueltSuggestedRail final : public Component {
 public:
  static inline Only<QueltSuggestedRail> Shown;  // the enabled one
  Ref<Node> content;
  Ref<QueltSpaceIdentifier> cardPrefab;
  Ref<Node> spacesPanel, lobbyPanel;  // the screen that the cards belong to, and the one with the shelf
  int count = 12;
  Ref<Node> header, loading;

  void Refresh();
  void Relabel();
  void Enter(RoomJoinPhoton& join);

  void OnEnable() override;
  void OnDisable() override;

 private:
  void OnSpaces(const QueltSpaceCatalog::List& spaces, const std::string& error);
  Routine AskAgain();
  void Build(const QueltSpaceCatalog::List& spaces);
  void Fill(QueltSpaceIdentifier& card, const Own<QueltSpaceScene>& space);
  bool requested_ = false;
};

}  // namespace Quelt::UI
