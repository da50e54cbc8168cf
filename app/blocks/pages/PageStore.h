#pragma once
#include "app/blocks/language/PageDocument.h"
#include "base/Task.h"

// A page as it stands in the list of a scene. The document is missing where it can't be read.
struct PageMetadata {
  std::string PageId, PageName, UpdatedAt;
  int64_t Version = 0;
  std::optional<UnifiedPageDocument> Document;
};

// Where the pages of scenes are kept.
class IPageStore {
 public:
  virtual ~IPageStore() = default;
  virtual Task<Reading<UnifiedPageDocument>> Load(std::string sceneId, std::string pageId) = 0;
  // Over the version that the document names. Comes back with the new version; with why it failed, if it did.
  virtual Task<Reading<UnifiedPageDocument>> Save(std::string sceneId, UnifiedPageDocument page) = 0;
  virtual Task<Reading<std::vector<PageMetadata>>> List(std::string sceneId) = 0;
  // Whether the page is gone. It fails where nobody can say: then asking again helps.
  virtual Task<Reading<bool>> Delete(std::string sceneId, std::string pageId) = 0;

  static IPageStore& Current();  // the backend, unless somebody has put another in its place
  static void Use(std::shared_ptr<IPageStore> store);
};

// The backend's. It refuses to write over a version that the writer hasn't seen.
class ApiPageStore final : public Object, public IPageStore {
 public:
  static constexpr std::string_view Base = "/SceneScenarios";
  Task<Reading<UnifiedPageDocument>> Load(std::string sceneId, std::string pageId) override;
  Task<Reading<UnifiedPageDocument>> Save(std::string sceneId, UnifiedPageDocument page) override;
  Task<Reading<std::vector<PageMetadata>>> List(std::string sceneId) override;
  Task<Reading<bool>> Delete(std::string sceneId, std::string pageId) override;

  // Whether a save failed since somebody else has saved a newer version.
  static bool IsVersionConflict(std::string_view why);
  static int64_t ExtractCurrentVersion(std::string_view why);  // the one that the backend has; 0 if it didn't say
  static std::vector<PageMetadata> Pages(const Json& data);    // in any of the forms that backends send
};
