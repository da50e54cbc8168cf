/*
 * Measures what a scene holds, refuses changes that make it too large, and stores the sizes from
 * which each person's use of storage is counted. The constructor keeps the old total where it will
 * be needed; Check or Note measures again after the change, and the difference is what this person
 * added.
 */
#include "service/spaces/SceneSize.h"

namespace {

struct Sizes {
  // The first four are bytes, the last two are numbers of rows. `all` is more than the sum of the
  // first three: it includes the surroundings and the older lists.
  int64_t things, pages, animations, all, count, named;
};

Sizes SizesOf(Database& database, int64_t scene) {
  // Elements without a stored size are measured by their content. The cast to BLOB makes length()
  // count bytes, not characters: "é" is 2, not 1. total() gives 0 where there are no rows, while
  // sum() would give NULL and spoil the additions.
  Rows rows = database.Ask(
      "SELECT (SELECT total(bytes) FROM elements WHERE scene = ?1)"
      " + (SELECT total(length(CAST(content AS BLOB))) FROM elements WHERE scene = ?1 AND bytes IS NULL),"
      " (SELECT total(length(CAST(document AS BLOB))) FROM pages WHERE scene = ?1),"
      " (SELECT total(length(CAST(content AS BLOB))) FROM animations WHERE scene = ?1),"
      " (SELECT total(length(CAST(surroundings AS BLOB))) FROM scenes WHERE id = ?1)"
      " + (SELECT total(bytes) FROM olderLists WHERE scene = ?1),"
      " (SELECT count(*) FROM elements WHERE scene = ?1),"
      " (SELECT count(*) FROM namedPdfs WHERE scene = ?1) + (SELECT count(*) FROM sceneUses WHERE scene = ?1)",
      scene);
  rows.Next();
  const int64_t things = rows.Number(0), pages = rows.Number(1), animations = rows.Number(2);
  return {things, pages, animations, things + pages + animations + rows.Number(3), rows.Number(4), rows.Number(5)};
}

bool IsOwner(Database& database, int64_t scene, int64_t person) {
  return database
      .Ask("SELECT 1 FROM scenes JOIN spaces ON spaces.id = space WHERE scenes.id = ? AND owner = ?", scene, person)
      .Next();
}

}  // namespace

Refusal SceneTooLarge() { return {413, "too_large", "The scene holds too much. Please begin another one."}; }

SceneSize::SceneSize(Database& database, int64_t scene, const Person& person, bool isFull)
    : scene_(scene), person_(person.id), isFull_(isFull) {
  // An owner with room left needs no comparison, so the first measuring is spared. `before_` is
  // always set when `isFull` is, and Check relies on that.
  if (isFull || !IsOwner(database, scene, person_)) before_ = SizesOf(database, scene).all;
}

void SceneSize::Check(Database& database) const {
  const Sizes sizes = SizesOf(database, scene_);
  // Each sort has the limit of 16,777,216 bytes for itself, so 10 MiB of things and 10 MiB of
  // pages pass together.
  if (std::max({sizes.things, sizes.pages, sizes.animations}) > int64_t{LargestScene} ||
      sizes.count > int64_t{MostElements} || sizes.named > int64_t{MostNamedInScene})
    throw SceneTooLarge();
  if (isFull_ && sizes.all > *before_) throw StorageFull();
  Note(database, sizes.all);
}

void SceneSize::Note(Database& database) const { Note(database, SizesOf(database, scene_).all); }

void SceneSize::Note(Database& database, int64_t all) const {
  // No row changes when the size is the same, and then there is nothing to share out either.
  if (!database.Run("UPDATE scenes SET bytes = ?1 WHERE id = ?2 AND bytes <> ?1", all, scene_)) return;
  // The update takes ?3 itself and not `excluded.bytes`, which is never below 0, so that shrinking
  // counts too. From 5,000 to 8,000 bytes adds 3,000; taking away 4,000 later gives 0, not -1,000.
  if (before_ && !IsOwner(database, scene_, person_))
    database.Run(
        "INSERT INTO addedByOthers VALUES (?1, ?2, max(?3, 0)) ON CONFLICT DO UPDATE SET bytes = max(bytes + ?3, 0)",
        scene_, person_, all - *before_);
  // Its owner may have taken away what they had added.
  database.Run("UPDATE addedByOthers SET bytes = ?1 WHERE scene = ?2 AND bytes > ?1", all, scene_);
}
