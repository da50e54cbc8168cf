#pragma once
#include "app/blocks/language/BlockDefinition.h"
#include "base/Event.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "base/data/Json.h"
#include "base/data/Record.h"

// The blocks that there are: those that come with the program, from the files in assets/CobbleCatalog, a feature's in
// a file of its own, and what the backend has beyond them.
class BlockCatalog {
 public:
  static constexpr std::string_view CatalogPath = "/ScenarioBlocks", DefaultPageId = "default",
                                    ShippedCatalogPath = "CobbleCatalog", MoreCategory = "cat_more";
  static constexpr Color DefaultGray{0.53f, 0.53f, 0.53f};
  struct Option {
    std::string Label, Value;
    FIELDS(Named("label", Label), Named("value", Value))
  };

  // The program's own are there from the first question on; this adds the backend's, if it is wanted and answers.
  static Task<> LoadAsync(std::string pageId, bool preferApi);
  static const std::vector<Own<BlockDefinition>>& Definitions();
  static const BlockDefinition* Find(std::string_view blockId);
  static const std::vector<Own<BlockCategoryDefinition>>& Categories();
  static const std::vector<Own<BlockSubcategoryDefinition>>& Subcategories();
  static const ByName<std::vector<Option>>& Dropdowns();
  static int32_t SchemaVersion();
  static bool IsReady();                  // nothing is being loaded
  static inline PerRun<Event<>> Changed;  // all of it has been made anew, with what the backend has
};

// The meaning of a type of the catalogue for an input: "number", "scene_object", "custom_dropdown:actions".
struct ParamTypeMapper {
  struct Mapping {
    ParameterType Type = ParameterType::String;
    std::string DynamicProviderKey;
    std::vector<std::string> StaticOptions;
  };
  static Mapping ToParameterType(std::string_view type, const std::optional<std::string>& providerKey,
                                 const ByName<std::vector<BlockCatalog::Option>>& dropdowns);
  static bool IsReservedProvider(std::string_view key);
};
