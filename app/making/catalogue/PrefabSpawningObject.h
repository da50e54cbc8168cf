#pragma once
#include "app/interface/cards/QueltCardFactory.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"

// The card of one ready-made environment, or of an effect. It says whether its content is on this device, brings it
// when it is missing, shows it large, and places it.
class PrefabSpawningObject final : public Component {
 public:
  enum Local : int32_t { Unknown, Here, Missing, Fetching };
  static void BuildPage(Node& page);     // of the catalogue, with all environments
  static void BuildEffects(Node& page);  // with all effects, each as a small film

  const SceneEnvironementResult& Data() const { return entry_; }
  Local LocalState() const { return state_; }
  void Check();
  void OnClickObject() { Press().Forget(); }

 private:
  using objectType = PrefabPhotonSpawnManager::objectType;
  static PrefabSpawningObject& Build(Node& parent, const SceneEnvironementResult& entry, objectType type);
  Task<> ShowFilm();
  static Task<> Fill(Ref<Node> grid, Ref<Label> notice);
  Task<bool> Fetch();
  std::string Name() const;
  Task<> Press();
  void Look();
  void Menu(Vector2 point);
  Task<> Place();
  void SetLocal(Local state, float through = 0);

  SceneEnvironementResult entry_;
  objectType sort_ = PrefabPhotonSpawnManager::env;
  Ref<Quelt::UI::QueltCardView> view_;
  Local state_ = Unknown;
};
