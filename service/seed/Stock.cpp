/*
 * Fills a service with its first worlds and with the sample files and catalogue that lie near the
 * programs. Samples finds the folder, AddWorlds writes the worlds, and Stock then copies files and
 * adds the catalogue's entries to the database. The steps look first for what is there and add
 * what is missing, so a second run leaves existing rows and filled files alone, apart from giving
 * a catalogue entry the picture it lacked. Without a samples folder the work ends after the
 * worlds.
 */
#include "base/Log.h"
#include "base/data/Files.h"
#include "service/routing/Backend.h"
#include "service/seed/Seed.h"
#include "service/seed/SeedScene.h"

namespace {

// An item whose file can't be kept isn't listed at all, so a later run tries it again.
void AddItem(SeedFiles& files, Database& database, int64_t category, const Json& item) {
  const std::string link = files.Keep(TextOf(item, "file"));
  if (link.empty()) return;
  database.Run("INSERT INTO catalogue (category, name, description, file, image, seconds) VALUES (?, ?, ?, ?, ?, ?)",
               category, TextOf(item, "name"), TextOf(item, "description"), link, files.Keep(TextOf(item, "image")),
               double(NumberOf(item, "duration")));
}

// Its number; it is made where there is none.
int64_t Category(Database& database, const std::string& type, const std::string& name, int64_t parent) {
  {
    // The inner block closes this query before the insert below. A known category keeps the parent
    // it has; `parent` counts just for a new one.
    Rows known = database.Ask("SELECT id FROM catalogueCategories WHERE type = ? AND name = ?", type, name);
    if (known.Next()) return known.Number(0);
  }
  return database.Add("INSERT INTO catalogueCategories (type, name, image, parent) VALUES (?, ?, '', ?)", type, name,
                      parent);
}

struct Listed {
  int64_t id;
  bool hasPicture;
};
// Looks through every category of the type, so an item that was moved to another one isn't added a
// second time.
std::optional<Listed> Find(Database& database, const std::string& type, const std::string& name) {
  Rows known = database.Ask(
      "SELECT catalogue.id, COALESCE(catalogue.image, '') <> '' FROM catalogue"
      " JOIN catalogueCategories ON catalogueCategories.id = category WHERE type = ? AND catalogue.name = ?",
      type, name);
  return known.Next() ? std::optional(Listed{known.Number(0), known.Number(1) != 0}) : std::nullopt;
}

// A sample that can't be read leaves the target as it was.
void CopyMissing(const std::filesystem::path& sample, const std::filesystem::path& to) {
  if (Files::Size(to)) return;  // a power cut may have left an empty one
  if (auto bytes = Files::Read(sample)) Files::Write(to, *bytes);
}

void AddWorlds(Backend& backend, SeedFiles& files) {
  constexpr struct {
    const char *identifier, *name, *cover;
    bool isGame = false;
  } worlds[]{{"studio", "Studio", "cover-above.png"},
             {"laboratory", "Laboratory", "cover-laboratory.png"},
             {"escape", "Escape", "cover-escape.png"},
             {"museum", "Museum", "cover-museum.png"},
             {"practical", "Practical", "cover-practical.png", true}};
  backend.storage.Write([&](Database& database) {
    // Only an empty table is filled: as long as one category is left, those that were renamed or
    // removed don't come back.
    if (!database.Ask("SELECT 1 FROM categories").Next())
      database.Run("INSERT INTO categories VALUES (1, 'Learning'), (2, 'Meeting'), (3, 'Playing')");
    for (const auto& world : worlds) {
      // Worlds are checked one at a time instead, so one that is added to this list also reaches a
      // service that already has the others.
      if (database.Ask("SELECT 1 FROM worlds WHERE identifier = ?", world.identifier).Next()) continue;
      database.Run("INSERT INTO worlds (identifier, name, image, played) VALUES (?, ?, ?, ?)", world.identifier,
                   world.name, files.Keep(world.cover), world.isGame);
    }
  });
}

}  // namespace

// The build makes them and puts them beside the folder of the programs.
std::filesystem::path Seed::Samples() {
  // With an error code neither call throws over a missing path. A program at /opt/app/bin/server
  // gives /opt/app, and the first of the two places with a catalogue.json wins.
  std::error_code unknown;
  std::filesystem::path above = std::filesystem::read_symlink("/proc/self/exe", unknown).parent_path().parent_path();
  for (const char* place : {"samples", "share/quelt/samples"}) {
    if (std::filesystem::exists(above / place / "catalogue.json", unknown)) return above / place;
  }
  Log::Warning("[Seed] There are no samples at " + above.string() +
               ": the first spaces have no pictures, sounds and models");
  return {};
}

void Seed::Stock(Backend& backend) {
  SeedFiles files(backend, Samples());
  Stock(backend, files);
}

void Seed::Stock(Backend& backend, SeedFiles& files) {
  // Worlds come before the check for samples, so they are made even without them.
  AddWorlds(backend, files);
  const std::filesystem::path &samples = files.samples, shapes = backend.folder / "assets/shapes";
  if (samples.empty()) return;
  for (std::string name :
       {"template", "mila", "jonas", "visitor-3", "visitor-5", "visitor-8", "visitor-12", "visitor-16", "visitor-21"}) {
    for (const char* part : {".glb", ".png"})
      CopyMissing(samples / (name + part), backend.folder / "outputs" / (name + part));
  }
  for (const char* shape : {"cube.glb", "cube.png", "sphere.glb", "sphere.png", "capsule.glb", "capsule.png"}) {
    CopyMissing(samples / (std::string("shape-") + shape), shapes / shape);
  }
  CopyMissing(samples / "blocks.png", backend.folder / "assets/FileType/3D.png");
  // The films on the walls of the ready-made spaces.
  for (const char* film : {"sunrise.mp4", "sunrise-wide.png"})
    CopyMissing(samples / film, backend.folder / "Videos" / film);
  const Json catalogue = ReadJson(Files::Read(samples / "catalogue.json").value_or("")).OrDefault();
  backend.storage.Write([&](Database& database) {
    for (const Json& one : catalogue) {
      const std::string type = TextOf(one, "type"), parent = TextOf(one, "parent");
      // A parent is made at its first mention, at the top level. One that has a parent itself must
      // therefore come earlier in the catalogue as an entry of its own, or it stays at the top.
      const int64_t above = parent.empty() ? 0 : Category(database, type, parent, 0);
      const int64_t category = Category(database, type, TextOf(one, "name"), above);
      for (const Json& item : one["items"]) {
        const std::string name = TextOf(item, "name");
        if (const std::optional<Listed> known = Find(database, type, name); !known)
          AddItem(files, database, category, item);
        else if (!known->hasPicture && !TextOf(item, "image").empty())  // an earlier version had none for it
          database.Run("UPDATE catalogue SET image = ? WHERE id = ?", files.Keep(TextOf(item, "image")), known->id);
      }
    }
  });
}
