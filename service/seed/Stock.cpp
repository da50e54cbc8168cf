#include "base/Files.h"
#include "base/Log.h"
#include "service/routing/Backend.h"
#include "service/seed/Seed.h"
#include "service/seed/SeedScene.h"

namespace {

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
    Rows known = database.Ask("SELECT id FROM catalogueCategories WHERE type = ? AND name = ?", type, name);
    if (known.Next()) return known.Number(0);
  }
  return database.Add("INSERT INTO catalogueCategories (type, name, image, parent) VALUES (?, ?, '', ?)", type, name,
                      parent);
}

}  // namespace

// The build makes them and puts them beside the folder of the programs.
std::filesystem::path Seed::Samples() {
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
  const std::filesystem::path &samples = files.samples, shapes = backend.folder / "assets/shapes";
  if (samples.empty()) return;
  for (const char* shape : {"cube.glb", "cube.png", "sphere.glb", "sphere.png", "capsule.glb", "capsule.png"}) {
    if (Files::Exists(shapes / shape)) continue;
    if (auto bytes = Files::Read(samples / (std::string("shape-") + shape))) Files::Write(shapes / shape, *bytes);
  }
  // What plays on the walls of the ready-made spaces.
  for (const char* film : {"sunrise.mp4", "sunrise-wide.png"}) {
    const std::filesystem::path to = backend.folder / "Videos" / film;
    if (Files::Exists(to)) continue;
    if (auto bytes = Files::Read(samples / film)) Files::Write(to, *bytes);
  }
  if (!backend.localAccounts) return;
  const Json catalogue = ReadJson(Files::Read(samples / "catalogue.json").value_or("")).OrDefault();
  backend.storage.Write([&](Database& database) {
    for (const Json& one : catalogue) {
      const std::string type = TextOf(one, "type"), parent = TextOf(one, "parent");
      const int64_t above = parent.empty() ? 0 : Category(database, type, parent, 0);
      const int64_t category = Category(database, type, TextOf(one, "name"), above);
      for (const Json& item : one["items"]) {
        const std::string name = TextOf(item, "name");
        if (!database
                 .Ask("SELECT 1 FROM catalogue JOIN catalogueCategories ON catalogueCategories.id = category"
                      " WHERE type = ? AND catalogue.name = ?",
                      type, name)
                 .Next())
          AddItem(files, database, category, item);
      }
    }
  });
}
