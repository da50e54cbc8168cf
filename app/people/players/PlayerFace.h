#pragma once
#include "engine/interface/canvas/Box.h"
#include "engine/interface/graphics/Image.h"
#include "rooms/RoomPlayer.h"

// A round picture of somebody in the room, as they look now. Their initials stand there until it is taken, and for
// whoever can't be seen.
class PlayerFace final : public Component {
 public:
  static Box& Add(Node& parent, RoomPlayer& player, float size);
  // By account: of somebody who has left, only the initials are known.
  static Box& AddFor(Node& parent, const std::string& account, std::string_view name, float size);
  static std::string NameBeside(const RoomPlayer& player);  // with the account where two have one name
  void OnEnable() override;

 private:
  Routine Fetch();
  Ref<RoomPlayer> player_;
  Ref<Node> disc_, letters_;
  Ref<TextureImage> picture_;
};
