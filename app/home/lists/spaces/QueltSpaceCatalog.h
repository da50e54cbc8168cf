#pragma once
#include "app/home/lists/QueltSpaceScene.h"
#include "base/Action.h"
#include "base/Only.h"
#include "engine/scene/Component.h"

// The ready-made spaces, asked for once and shared by all who show or look for them.
class QueltSpaceCatalog final : public Component {
 public:
  using List = std::vector<Own<QueltSpaceScene>>;
  using Told = Action<const List&, const std::string&>;  // the spaces, and what went wrong

  static QueltSpaceCatalog& Instance();
  const List& Spaces() const { return spaces_; }
  bool HasFetched() const { return hasFetched_; }
  bool Offline() const { return offline_; }  // when it asked last
  void Fetch(bool force, Told told);         // `force`: even if they are known

  static QueltSpaceScene* Find(const List& spaces, std::string_view name);
  static QueltSpaceScene* FindByScene(const List& spaces, int sceneId);
  static bool IsPlayableHere(const QueltSpaceScene* space) { return QueltSpacePlatform::Supports(space); }
  static std::string DescribePlatforms(const QueltSpaceScene* space);

 private:
  Routine Ask();
  void Finish(std::string error);
  static inline Only<QueltSpaceCatalog> instance_;
  List spaces_;
  std::vector<Told> waiting_;
  bool hasFetched_ = false, fetching_ = false, offline_ = false;
  std::string lastError_;
};
