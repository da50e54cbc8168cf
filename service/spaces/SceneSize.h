#pragma once
#include "service/routing/Routes.h"

constexpr size_t MostElements = 20'000, LargestScene = 16 << 20;  // the latter in bytes, of each sort of content
constexpr size_t MostNamedInScene = 20'000;  // PDFs and documents, each as often as something names it
Refusal SceneTooLarge();

// Make it in a write before anything changes in a scene, and check it after.
class SceneSize {
 public:
  // `isFull`: whoever asks has too much here. They may still save what makes the scene no larger.
  SceneSize(Database& database, int64_t scene, bool isFull = false);
  // Throws when a scene has become too large for one answer: everybody who enters gets all of it.
  void Check(Database& database) const;
  static void Note(Database& database, int64_t scene);  // after something has gone

 private:
  const int64_t scene_;
  std::optional<int64_t> most_;  // bytes
};
