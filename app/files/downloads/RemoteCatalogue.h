#pragma once
#include "base/data/Record.h"
#include "engine/bundles/Catalogue.h"
#include "engine/scene/Scene.h"

// A list of content that lies behind a link, each piece a file beside the list: models, pictures, sounds.
//
//   {"content": [{"key": "Harbour/Crane", "file": "crane.glb", "hash": "<SHA-256>", "bytes": 81234,
//                 "labels": ["harbour"], "needs": ["Harbour/Rope"]}]}
class RemoteCatalogue final : public Catalogue {
 public:
  struct Piece {
    std::string key, file, hash;
    int64_t bytes = 0;
    std::vector<std::string> labels, needs;
    FIELDS(key, file, hash, bytes, labels, needs)
  };
  // None if it can't be read, which is said in the log.
  static Task<Own<RemoteCatalogue>> Fetch(std::string link);
  // A new version of a file has a new address, so that nobody on the way hands out the old one.
  static std::string Stamped(std::string address, std::string_view hash);

  bool Has(std::string_view key) const override { return Find(key); }
  std::vector<std::string> Labelled(std::string_view label) const override;
  std::vector<Bundle> Missing(std::string_view key) const override;
  std::vector<Bundle> Needed(std::string_view key) const override;
  Task<> Download(Bundle bundle, Action<int64_t> came, Cancel cancel) override;
  Task<Own<Object>> Load(std::string key, const std::type_info* type) override;

 private:
  const Piece* Find(std::string_view key) const;
  static std::string PathOf(const Piece& piece);
  void Collect(std::string_view key, std::vector<const Piece*>& into) const;
  std::string base_;
  std::vector<Piece> pieces_;
  Own<Scene> shelf_;  // models that stand ready to be copied
};

// The catalogue of the ready-made space that was chosen last. At most one is there.
class DlcCatalogLoader {
 public:
  static Task<> LoadCatalog(std::string link, Action<> loaded);  // failed: nobody is called
  static void ReleaseCurrent();
  static Catalogue* CurrentLocator();
};
