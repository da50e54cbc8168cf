#pragma once
#include <set>
#include <unordered_map>

#include "app/backend/records/SceneDocument.h"

// The document of a scene, in which single elements are found, replaced and taken out.
class SceneRecords {
 public:
  SceneRecords() = default;
  explicit SceneRecords(TP details);
  SceneRecords(const SceneRecords&) = delete;
  SceneRecords& operator=(SceneRecords&&) = default;

  const TP& details() const { return details_; }
  TP Copy() const { return details_; }
  TP Take() && { return std::move(details_); }
  void SetSurroundings(EnvironementTransform place) { details_.environnementUnity = std::move(place); }
  const IQueltRecord* Find(const std::string& id) const [[clang::lifetimebound]];
  void Put(const IQueltRecord& record);  // in place of the one with its id
  void Remove(const std::set<std::string>& ids);

  // Each with the list that it stands in.
  template <class Scene, class F>
  static void EachList(Scene& scene, F f) {
    f(scene.Documents);
    f(scene.Lumieres);
    f(scene.Cameras);
    f(scene.Textes);
    f(scene.Characters);
    f(scene.ElementsEnvironnement);
  }
  template <class F>
  static void Each(const TP& scene, F f) {  // all that stand in the scene and have an id
    EachList(scene, [&](const auto& list) {
      for (const auto& row : list) {
        if (Counts(row)) f(row);
      }
    });
  }
  static void Add(TP& scene, const IQueltRecord& record);
  static bool SameSort(const IQueltRecord& a, const IQueltRecord& b) { return typeid(a) == typeid(b); }
  // Whether saving the one over the other would change nothing. What differs by less than a hair is written alike.
  static bool IsSaved(IQueltRecord& now, const IQueltRecord& saved);

 private:
  static bool Counts(const IQueltRecord& record);
  void Index();
  TP details_;
  std::unordered_map<std::string, IQueltRecord*> known_;
};
