#pragma once
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/interface/graphics/Image.h"
#include "engine/render/Renderer.h"

namespace Quelt::Creator {

struct RoleDef;
struct TeamDef;

// The outfit of a role: the pieces and, with a tinted top, the colour of the person's own clothes. It takes everything
// off when it ends.
class WornOutfit final : public Object {
 public:
  ~WornOutfit() override { TakeOff(); }
  // `model` is dressed; `animator` moves it, or another copy of it whose bones have the same names.
  void Wear(const RoleDef& role, const TeamDef* team, Node& model, const Animator* animator,
            const Node* moved = nullptr);
  void TakeOff();
  void GoWithOwnBody();  // hidden with it from one's own eyes
  float Top() const;     // in the world, of the highest piece; far below where there is none

 private:
  void TintTop(Node& model, Color tint);
  bool DyeShirt(Renderer& part, Color colour);
  void TuckHair(Node& model, const class Body& body, const struct Hat& hat);
  void Change(Renderer& part, const Own<Mesh>& mesh);
  struct Tinted {
    Ref<Renderer> part;
    Own<Mesh> before;  // where its mesh is another one now
  };
  struct Look {
    Ref<Node> model;
    std::vector<std::string> accessories;
    Color tint;
    bool operator==(const Look&) const = default;
  };
  std::vector<Ref<Node>> pieces_;
  Ref<Node> head_;
  std::vector<Tinted> tinted_;
  std::optional<Look> look_;  // what is worn now
};

// Dresses a person in the room as their role says, and says the role on their name plate.
class QueltOutfit final : public Component {
 public:
  static void Boot();
  static Color TintOf(const RoleDef& role, const TeamDef* team);
  static void Refresh(const RoomPlayer* player);
  static void RefreshAll();
  // For a copy of somebody as they are without their role.
  static void Undressed(PlayerNetworkSetup& avatar, const std::function<void()>& act);

  void OnCreate() override;
  void OnDestroy() override;
  void OnLateFrame() override;

 private:
  void Dress();
  void Say(const RoleDef* role, const TeamDef* team);
  Ref<PlayerNetworkSetup> person_;
  Own<WornOutfit> worn_;
  Ref<Node> model_;
  Ref<Image> dot_;
  std::string words_;  // on the name plate
  bool stale_ = true;
};

}  // namespace Quelt::Creator
