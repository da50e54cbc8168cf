#include "service/spaces/SceneSize.h"

namespace {

struct Sizes {
  int64_t things, pages, animations, all, count, named;
};

Sizes SizesOf(Database& database, int64_t scene) {
  Rows rows = database.Ask(
      "SELECT (SELECT total(bytes) FROM elements WHERE scene = ?1)"
      " + (SELECT total(length(CAST(content AS BLOB))) FROM elements WHERE scene = ?1 AND bytes IS NULL),"
      " (SELECT total(length(CAST(document AS BLOB))) FROM pages WHERE scene = ?1),"
      " (SELECT total(length(CAST(content AS BLOB))) FROM animations WHERE scene = ?1),"
      " (SELECT total(length(CAST(surroundings AS BLOB))) FROM scenes WHERE id = ?1),"
      " (SELECT count(*) FROM elements WHERE scene = ?1),"
      " (SELECT count(*) FROM namedPdfs WHERE scene = ?1) + (SELECT count(*) FROM sceneUses WHERE scene = ?1)",
      scene);
  rows.Next();
  const int64_t things = rows.Number(0), pages = rows.Number(1), animations = rows.Number(2);
  return {things, pages, animations, things + pages + animations + rows.Number(3), rows.Number(4), rows.Number(5)};
}

void Note(Database& database, int64_t scene, const Sizes& sizes) {
  database.Run("UPDATE scenes SET bytes = ?1 WHERE id = ?2 AND bytes <> ?1", sizes.all, scene);
}

}  // namespace

Refusal SceneTooLarge() { return {413, "too_large", "The scene holds too much. Please begin another one."}; }

SceneSize::SceneSize(Database& database, int64_t scene, bool isFull) : scene_(scene) {
  if (isFull) most_ = SizesOf(database, scene).all;
}

void SceneSize::Check(Database& database) const {
  const Sizes sizes = SizesOf(database, scene_);
  if (std::max({sizes.things, sizes.pages, sizes.animations}) > int64_t{LargestScene} ||
      sizes.count > int64_t{MostElements} || sizes.named > int64_t{MostNamedInScene})
    throw SceneTooLarge();
  if (most_ && sizes.all > *most_) throw StorageFull();
  ::Note(database, scene_, sizes);
}

void SceneSize::Note(Database& database, int64_t scene) { ::Note(database, scene, SizesOf(database, scene)); }
