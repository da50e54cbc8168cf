#pragma once
#include "service/routing/Routes.h"

constexpr size_t MostElements = 20'000, LargestScene = 16 << 20;  // the latter in bytes, of each sort of content
constexpr size_t MostNamedInScene = 20'000;  // PDFs and documents, each as often as something names it
Refusal SceneTooLarge();

// Make it in a write before anything changes in a scene, and check it after. What others than its owner add counts for
// them.
class SceneSize {
 public:
  // `isFull`: this person has too much here. They may still save what makes the scene no larger.
  SceneSize(Database& database, int64_t scene, const Person& person, bool isFull = false);
  // Throws when a scene has become too large for one answer: everybody who enters gets all of it.
  void Check(Database& database) const;
  void Note(Database& database) const;  // in place of checking, after something has gone

 private:
  void Note(Database& database, int64_t all) const;
  const int64_t scene_, person_;
  const bool isFull_;
  std::optional<int64_t> before_;  // bytes
};
