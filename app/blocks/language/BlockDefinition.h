#pragma once
#include "base/Math.h"
#include "base/Object.h"

enum class ParameterType : int32_t {
  Float,
  Int,
  Bool,
  String,
  StaticDropdown,   // among fixed choices
  DynamicDropdown,  // among those of a list by its key
  ExecutableBody,   // a mouth for other blocks
  VariableValue     // by the type of the variable that the block names
};

struct ParameterDefinition {
  std::string paramName;
  ParameterType type = ParameterType::String;
  std::string description;
  float defaultNumericValue = 0;
  std::string defaultStringValue;
  std::vector<std::string> staticOptions;
  std::string dynamicProviderKey, linkedDropdownName;
  // Whether one may choose nothing, and where that stands among the choices. A new block has the first.
  enum class Empty : uint8_t { Never, First, Last } empty = Empty::Never;
  std::string begins;  // what a new block has instead of the default, so that one sees at once what it does
};

// Where other blocks may join.
struct Connection {
  static constexpr int32_t None = 0, Top = 1, Bottom = 2;
};

struct BlockSubcategoryDefinition : Object {
  std::string subcategoryName;
  Color color{0.29f, 0.56f, 0.89f}, textColor{1, 1, 1};
  bool useColor = false, useTextColor = false;
  std::string icon;
  int32_t order = 0;
};

struct BlockCategoryDefinition : Object {
  std::string categoryName;
  Color color{0.29f, 0.56f, 0.89f}, textColor{1, 1, 1};
  bool useColor = false, useTextColor = false;
  std::string icon;
  int32_t order = 0;
  std::vector<Own<BlockSubcategoryDefinition>> subcategories;
};

// How a block looks and reads in the editor, and which inputs it has.
struct BlockDefinition : Object {
  std::string blockId, commandKind, displayTemplate;  // "move {target} by {x}"
  Own<BlockCategoryDefinition> category;
  Own<BlockSubcategoryDefinition> subcategory;
  Color blockColor{0.29f, 0.56f, 0.89f}, blockTextColor{1, 1, 1};
  bool useColor = false, useTextColor = false;
  int32_t connection = Connection::Top | Connection::Bottom;
  std::string output;  // "Number" or "Boolean" for those that stand in inputs
  std::vector<ParameterDefinition> parameters;
  std::string description;
  bool isActive = true, paletteOnly = false;
  int32_t sortOrder = 0;
  // Of events: whether it is somebody's doing. "Whoever caused it" means nothing where nobody does.
  enum class Cause : uint8_t { Somebody, Perhaps, Nobody } cause = Cause::Somebody;

  const std::string& CommandKind() const { return commandKind.empty() ? blockId : commandKind; }
  Color GetEffectiveColor() const;
  Color GetEffectiveTextColor() const;
  size_t BodySocketCount() const;
};
