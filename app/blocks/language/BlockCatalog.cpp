/*
 * Turns the stored catalogue, records of blocks, categories and drop-down lists, into the
 * definitions that the rest of the program reads. Shipped reads and joins the program's files,
 * Build converts the result, and Ready does both at the first question, so nobody has to load
 * anything beforehand. LoadAsync reads the files afresh, lets MergeServerExtras add what only the
 * backend has, builds again and raises Changed. All of it rests in one shared Built, which each
 * Build empties and refills, so a reference got from an accessor shows other contents afterwards.
 */
#include "app/blocks/language/BlockCatalog.h"

#include <algorithm>
#include <set>

#include "app/backend/client/QueltCreatorApi.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltTheme.h"
#include "base/Log.h"
#include "base/data/Assets.h"
#include "base/data/Files.h"
#include "rooms/web/UrlPart.h"

namespace {

// ---- the catalogue as it is stored
struct ApiLabel {
  std::optional<std::string> Blockly, Unity;
  FIELDS(Named("blockly", Blockly), Named("unity", Unity))
};
struct ApiShape {
  bool HasPrevious = false, HasNext = false;
  std::string Output;
  FIELDS(Named("hasPrevious", HasPrevious), Named("hasNext", HasNext), Named("output", Output))
};
struct ApiParameter {
  std::string Name, Type;
  // Kept as raw Json because a default may be a number, a text or a truth value; Parameters turns
  // it into both a number and a text.
  Json Default;
  std::optional<std::string> ProviderKey;
  std::string LinkedDropdownName, Nothing;  // "first" or "last"
  Json Begins;
  FIELDS(Named("name", Name), Named("type", Type), Named("default", Default), Named("providerKey", ProviderKey),
         Named("linkedDropdownName", LinkedDropdownName), Named("nothing", Nothing), Named("begins", Begins))
};
struct ApiInnerBlock {
  std::string Name, Label;
  FIELDS(Named("name", Name), Named("label", Label))
};
struct ApiBlock {
  std::string Identifier, CommandKind, CategoryId, SubcategoryId, Description, Color;
  bool Active = true;
  int32_t SortOrder = 0;
  ApiLabel Label;
  std::optional<ApiShape> Shape;
  std::vector<ApiParameter> Parameters;
  std::vector<ApiInnerBlock> InnerBlocks;
  std::optional<bool> PaletteOnly;
  std::string Cause;  // "nobody" or "perhaps"
  FIELDS(Named("identifier", Identifier), Named("commandKind", CommandKind), Named("categoryId", CategoryId),
         Named("subcategoryId", SubcategoryId), Named("active", Active), Named("sortOrder", SortOrder),
         Named("label", Label), Named("description", Description), Named("shape", Shape), Named("color", Color),
         Named("parameters", Parameters), Named("innerBlocks", InnerBlocks), Named("paletteOnly", PaletteOnly),
         Named("cause", Cause))
};
struct ApiCategory {
  std::string Id, Name, Color, TextColor, Icon;
  bool UseColor = false, UseTextColor = false;
  int32_t Order = 0;
  FIELDS(Named("id", Id), Named("name", Name), Named("color", Color), Named("textColor", TextColor),
         Named("useColor", UseColor), Named("useTextColor", UseTextColor), Named("order", Order), Named("icon", Icon))
};
struct ApiSubcategory : ApiCategory {
  std::string CategoryId;
  FIELDS(Inherited<ApiCategory>(this), Named("categoryId", CategoryId))
};
struct CatalogResponse {
  int32_t SchemaVersion = 0;
  std::vector<ApiBlock> Blocks;
  std::vector<ApiCategory> Categories;
  std::vector<ApiSubcategory> Subcategories;
  ByName<std::vector<BlockCatalog::Option>> Dropdowns;
  FIELDS(Named("schemaVersion", SchemaVersion), Named("blocks", Blocks), Named("categories", Categories),
         Named("subcategories", Subcategories), Named("dropdowns", Dropdowns))
};

struct Built {
  std::vector<Own<BlockDefinition>> definitions;
  // Bare pointers to the objects that definitions holds, so the two must be emptied and filled
  // together.
  std::map<std::string, BlockDefinition*, std::less<>> byId;
  std::vector<Own<BlockCategoryDefinition>> categories;
  std::vector<Own<BlockSubcategoryDefinition>> subcategories;
  ByName<std::vector<BlockCatalog::Option>> dropdowns;
  int32_t schemaVersion = 0;
  bool built = false, loading = false;
};
PerRun<Built> catalog;

// A text without a leading '#', or one that TryHex can't read, gives the fallback.
Color HexToColor(std::string_view text, Color fallback) {
  return text.starts_with('#') ? Quelt::UI::QueltTheme::TryHex(text).value_or(fallback) : fallback;
}

float ToFloatDefault(const Json& value) {
  if (value.is_string()) return Quelt::UI::QueltNumbers::Parse(value.get_ref<const std::string&>());
  return value.is_number() ? static_cast<float>(value.get<double>()) : 0;
}

// true becomes "True", null an empty text, and a number or a list its JSON form, so 5 becomes "5".
std::string ToStringDefault(const Json& value) {
  if (value.is_null()) return {};
  if (value.is_boolean()) return value.get<bool>() ? "True" : "False";
  return value.is_string() ? value.get<std::string>() : WriteJson(value);
}

CatalogResponse Shipped() {
  CatalogResponse all;
  std::string folder = Assets::Path(std::string(BlockCatalog::ShippedCatalogPath));
  for (const std::string& file : Files::List(folder)) {
    // A file that can't be read counts as empty text; one that fails to parse is logged and left
    // out, while the others still count.
    auto read = Record::Read<CatalogResponse>(Files::Read(folder + "/" + file).value_or(""));
    if (!read) {
      Log::Warning("[BlockCatalog] The shipped catalog could not be read: " + file + ": " + read.why);
      continue;
    }
    all.SchemaVersion = std::max(all.SchemaVersion, read->SchemaVersion);
    std::ranges::move(read->Blocks, std::back_inserter(all.Blocks));
    std::ranges::move(read->Categories, std::back_inserter(all.Categories));
    std::ranges::move(read->Subcategories, std::back_inserter(all.Subcategories));
    // Lists aren't joined: when two files have the same key, the one read later replaces the whole
    // list. Repeated blocks, in contrast, are all kept, and Find gives the first.
    for (auto& [key, options] : read->Dropdowns) all.Dropdowns[key] = std::move(options);
  }
  return all;
}

// Blocks that come with the program win; those of the backend get a category that exists.
void MergeServerExtras(CatalogResponse& shipped, CatalogResponse server) {
  std::set<std::string> blocks, categories, subcategories;
  for (const ApiBlock& block : shipped.Blocks) blocks.insert(block.Identifier);
  for (const ApiCategory& category : shipped.Categories) categories.insert(category.Id);
  for (const ApiSubcategory& subcategory : shipped.Subcategories) subcategories.insert(subcategory.Id);
  size_t before = shipped.Blocks.size();
  for (ApiBlock& block : server.Blocks) {
    if (block.Identifier.empty() || blocks.contains(block.Identifier)) continue;
    // The backend's own categories aren't taken over, so a block in one of them moves to cat_more.
    // A subcategory that the program lacks is dropped, which leaves the block directly in its
    // category.
    if (!categories.contains(block.CategoryId)) block.CategoryId = BlockCatalog::MoreCategory;
    if (!subcategories.contains(block.SubcategoryId)) block.SubcategoryId.clear();
    shipped.Blocks.push_back(std::move(block));
  }
  for (auto& [key, options] : server.Dropdowns) {
    // A key that the program already has keeps its list whole; options that the backend has beyond
    // it aren't added.
    if (shipped.Dropdowns.find(key) == shipped.Dropdowns.end()) shipped.Dropdowns[key] = std::move(options);
  }
  if (size_t added = shipped.Blocks.size() - before) {
    Log::Info("[BlockCatalog] " + std::to_string(added) + " block(s) from the server added to the shipped catalog.");
  }
}

// Makes categories and subcategories alike; `name` says which member takes the name, as the two
// types call it differently. A record without a name shows its id, and an unreadable text colour
// becomes white.
template <class T>
Own<T> Category(const ApiCategory& record, std::string T::* name) {
  auto made = Make<T>();
  (*made).*name = record.Name.empty() ? record.Id : record.Name;
  made->color = HexToColor(record.Color, BlockCatalog::DefaultGray);
  made->textColor = HexToColor(record.TextColor, {1, 1, 1});
  made->useColor = record.UseColor;
  made->useTextColor = record.UseTextColor;
  made->icon = record.Icon;
  made->order = record.Order;
  return made;
}

std::vector<ParameterDefinition> Parameters(const ApiBlock& block) {
  std::vector<ParameterDefinition> parameters;
  for (const ApiParameter& record : block.Parameters) {
    // Looks up the lists in the shared catalogue, so Build must have put them there first.
    auto mapping = ParamTypeMapper::ToParameterType(record.Type, record.ProviderKey, catalog->dropdowns);
    // The default is stored both ways, so true gives 0 and "True". Without a word in Nothing the
    // input gets Never, "last" gives Last, and any other word First.
    parameters.push_back({.paramName = record.Name,
                          .type = mapping.Type,
                          .defaultNumericValue = ToFloatDefault(record.Default),
                          .defaultStringValue = ToStringDefault(record.Default),
                          .staticOptions = std::move(mapping.StaticOptions),
                          .dynamicProviderKey = std::move(mapping.DynamicProviderKey),
                          .linkedDropdownName = record.LinkedDropdownName,
                          .empty = record.Nothing.empty()     ? ParameterDefinition::Empty::Never
                                   : record.Nothing == "last" ? ParameterDefinition::Empty::Last
                                                              : ParameterDefinition::Empty::First,
                          .begins = ToStringDefault(record.Begins)});
  }
  // Bodies follow the ordinary inputs: two parameters and one inner block make three, the last of
  // them an ExecutableBody.
  for (const ApiInnerBlock& inner : block.InnerBlocks) {
    if (inner.Name.empty()) continue;
    parameters.push_back({.paramName = inner.Name, .type = ParameterType::ExecutableBody, .description = inner.Label});
  }
  return parameters;
}

void Build(CatalogResponse source) {
  Built& built = *catalog;
  // Carried over the reset: an accessor may cause the first build while LoadAsync still waits for
  // the backend, and IsReady must go on saying no until the answer is in.
  bool loading = built.loading;
  built = {};
  built.loading = loading;
  built.built = true;
  built.schemaVersion = source.SchemaVersion;
  // Must come before the loop over the blocks, since Parameters reads custom drop-downs from here.
  built.dropdowns = std::move(source.Dropdowns);
  std::map<std::string, Own<BlockCategoryDefinition>> categories;
  std::map<std::string, Own<BlockSubcategoryDefinition>> subcategories;
  for (const ApiCategory& record : source.Categories) {
    if (record.Id.empty()) continue;
    built.categories.push_back(Category(record, &BlockCategoryDefinition::categoryName));
    categories[record.Id] = built.categories.back();
  }
  // Comes after the categories, because each subcategory enters itself in its parent through their
  // map. One with an unknown parent stands in the full list but under no category.
  for (const ApiSubcategory& record : source.Subcategories) {
    if (record.Id.empty()) continue;
    built.subcategories.push_back(Category(record, &BlockSubcategoryDefinition::subcategoryName));
    subcategories[record.Id] = built.subcategories.back();
    if (auto parent = categories.find(record.CategoryId); parent != categories.end()) {
      parent->second->subcategories.push_back(built.subcategories.back());
    }
  }
  for (const ApiBlock& record : source.Blocks) {
    if (record.Identifier.empty()) continue;
    auto block = Make<BlockDefinition>();
    block->blockId = record.Identifier;
    if (record.CommandKind != record.Identifier) block->commandKind = record.CommandKind;
    block->displayTemplate = record.Label.Unity.value_or(record.Label.Blockly.value_or(""));
    if (auto found = categories.find(record.CategoryId); found != categories.end()) block->category = found->second;
    if (auto found = subcategories.find(record.SubcategoryId); found != subcategories.end()) {
      block->subcategory = found->second;
    }
    block->blockColor = HexToColor(record.Color, BlockCatalog::DefaultGray);
    // Top and Bottom are joined as bits, so a block with both HasPrevious and HasNext gets both.
    // Without a shape the definition's defaults stay.
    if (record.Shape) {
      block->connection =
          (record.Shape->HasPrevious ? Connection::Top : 0) | (record.Shape->HasNext ? Connection::Bottom : 0);
      block->output = record.Shape->Output;
    }
    block->parameters = Parameters(record);
    block->description = record.Description;
    block->isActive = record.Active;
    block->sortOrder = record.SortOrder;
    block->paletteOnly = record.PaletteOnly.value_or(false);
    if (record.Cause == "nobody") block->cause = BlockDefinition::Cause::Nobody;
    if (record.Cause == "perhaps") block->cause = BlockDefinition::Cause::Perhaps;
    // Of two blocks with the same id the first stays, so Find gives the earlier one, though both
    // stand in definitions. The pointer has to be taken before the next line moves the owner away.
    built.byId.try_emplace(block->blockId, block.Get());
    built.definitions.push_back(std::move(block));
  }
}

// Later questions find `built` set and don't read the files again, even if none of them could be
// read the first time.
Built& Ready() {
  if (!catalog->built) Build(Shipped());
  return *catalog;
}

}  // namespace

Task<> BlockCatalog::LoadAsync(std::string pageId, bool preferApi) {
  if (!preferApi) co_return;
  catalog->loading = true;
  std::string route = std::string(CatalogPath) + "?pageId=" + UrlPart(pageId.empty() ? DefaultPageId : pageId);
  auto server = co_await QueltCreatorApi::Get<CatalogResponse>(route);
  catalog->loading = false;
  if (!server) {
    Log::Warning("[BlockCatalog] GET " + route + " failed: " + server.why);
  } else if (!server->Blocks.empty() || !server->Dropdowns.empty()) {  // else those who hold definitions keep them
    // Read from the files again instead of adding to the present catalogue, so that what an
    // earlier answer brought doesn't linger or pile up.
    CatalogResponse shipped = Shipped();
    MergeServerExtras(shipped, std::move(*server));
    Build(std::move(shipped));
    (*Changed)();
  }
}

const std::vector<Own<BlockDefinition>>& BlockCatalog::Definitions() { return Ready().definitions; }
const std::vector<Own<BlockCategoryDefinition>>& BlockCatalog::Categories() { return Ready().categories; }
const std::vector<Own<BlockSubcategoryDefinition>>& BlockCatalog::Subcategories() { return Ready().subcategories; }
const ByName<std::vector<BlockCatalog::Option>>& BlockCatalog::Dropdowns() { return Ready().dropdowns; }
int32_t BlockCatalog::SchemaVersion() { return Ready().schemaVersion; }
// Looks at the flag without going through Ready, so asking causes no build; it is also true before
// any load has begun.
bool BlockCatalog::IsReady() { return !catalog->loading; }

// The pointer is bare and holds nothing: the next Build gives up the catalogue's own hold on the
// definition, so look it up again after Changed. An unknown id gives nullptr.
const BlockDefinition* BlockCatalog::Find(std::string_view blockId) {
  const auto& byId = Ready().byId;
  auto found = byId.find(blockId);
  return found == byId.end() ? nullptr : found->second;
}

// The block's own colour goes first, then the subcategory's, then the category's, each only where
// its useColor is set. If none is, blockColor serves after all, which Build has made gray for a
// record without a readable colour.
Color BlockDefinition::GetEffectiveColor() const {
  if (useColor) return blockColor;
  if (subcategory && subcategory->useColor) return subcategory->color;
  return category && category->useColor ? category->color : blockColor;
}

// Searches in the same order but by useTextColor, so a block may take its colour from the
// subcategory and its text colour from the category.
Color BlockDefinition::GetEffectiveTextColor() const {
  if (useTextColor) return blockTextColor;
  if (subcategory && subcategory->useTextColor) return subcategory->textColor;
  return category && category->useTextColor ? category->textColor : blockTextColor;
}

size_t BlockDefinition::BodySocketCount() const {
  return static_cast<size_t>(std::ranges::count(parameters, ParameterType::ExecutableBody, &ParameterDefinition::type));
}

// Tries plain types, then variable_type, the known lists, custom drop-downs and provider names;
// whatever matches none of them becomes a String input.
ParamTypeMapper::Mapping ParamTypeMapper::ToParameterType(std::string_view type,
                                                          const std::optional<std::string>& providerKey,
                                                          const ByName<std::vector<BlockCatalog::Option>>& dropdowns) {
  using enum ParameterType;
  static const std::map<std::string_view, ParameterType> plain{
      {"number", Float}, {"integer", Int}, {"boolean", Bool}, {"variable_value", VariableValue}};
  static const std::map<std::string_view, std::string> lists{{"variable", "variables"},
                                                             {"variable_numeric", "numeric_variables"},
                                                             {"message", "messages"},
                                                             {"page", "pages"},
                                                             {"key", "valid_keys"},
                                                             {"scene_object", "scene_objects"},
                                                             {"scene_object_audio", "scene_objects.audio"},
                                                             {"scene_object_animation", "scene_objects.animation"},
                                                             {"animation_clip", "animations_on_target"}};
  constexpr std::string_view custom = "custom_dropdown:";
  if (auto found = plain.find(type); found != plain.end()) return {found->second};
  if (type == "variable_type") return {StaticDropdown, {}, {"Number", "Boolean", "String"}};
  if (auto found = lists.find(type); found != lists.end()) {
    // The record's own provider key goes before the usual one: scene_object gives scene_objects
    // unless the record names another.
    return {DynamicDropdown, providerKey.value_or(found->second)};
  }
  if (type.starts_with(custom)) {
    std::string key(type.substr(custom.size()));
    // For custom_dropdown:actions the key is actions. If the audience provider has it, the list is
    // asked for as audience.actions. Otherwise the catalogue's labels are copied, without their
    // values, and an unknown key gives a drop-down with no options.
    if (AudienceDropdownProvider::Keys().contains(key)) return {DynamicDropdown, "audience." + key};
    Mapping fixed{StaticDropdown};
    if (auto options = dropdowns.find(key); options != dropdowns.end()) {
      for (const BlockCatalog::Option& option : options->second) fixed.StaticOptions.push_back(option.Label);
    }
    return fixed;
  }
  if (IsReservedProvider(type)) return {DynamicDropdown, std::string(type)};
  return {};
}

bool ParamTypeMapper::IsReservedProvider(std::string_view key) {
  constexpr std::string_view reserved[]{"scene_objects",
                                        "variables",
                                        "numeric_variables",
                                        "messages",
                                        "pages",
                                        "valid_keys",
                                        "creator",
                                        "animations_on_target",
                                        "anim_system_clips_on_target"};
  return std::ranges::any_of(reserved, [key](std::string_view name) {
    // Matches a whole name or one followed by a dot: variables and variables.x pass, variables2
    // doesn't. The sizes are compared first so that no character past the end is read.
    return key.starts_with(name) && (key.size() == name.size() || key[name.size()] == '.');
  });
}
