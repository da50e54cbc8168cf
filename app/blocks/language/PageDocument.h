#pragma once
#include "base/data/Record.h"

struct UnifiedBlock;

// What stands in a socket of a block: something typed or chosen, or another block.
class SocketValue {
 public:
  Json literal;  // while there is no block

  SocketValue();
  SocketValue(Json typed);
  SocketValue(UnifiedBlock nested);
  SocketValue(const SocketValue& other);
  SocketValue(SocketValue&& other) noexcept;
  SocketValue& operator=(SocketValue other) noexcept;
  ~SocketValue();
  UnifiedBlock* block() const { return block_.get(); }

  struct JsonConverter {
    static bool Read(SocketValue& value, const Json& from, JsonRules& rules);
    static void Write(const SocketValue& value, Json& to, JsonRules& rules);
  };

 private:
  std::unique_ptr<UnifiedBlock> block_;
};

struct BlockArguments : ByName<SocketValue> {
  BlockArguments() = default;
  BlockArguments(const BlockArguments&) = default;
  BlockArguments(BlockArguments&&) = default;
  BlockArguments& operator=(BlockArguments other) {  // the keys of the base can't be assigned
    swap(other);
    return *this;
  }
};

// Whatever isn't an object of values reads as no values.
struct ArgumentsConverter {
  static bool Read(std::optional<BlockArguments>& arguments, const Json& from, JsonRules& rules);
  static void Write(const std::optional<BlockArguments>& arguments, Json& to, JsonRules& rules);
};

// One broken block never costs its neighbours: it is left out, and so is the broken member of a good one.
struct BlockListConverter {
  static bool Read(std::vector<UnifiedBlock>& blocks, const Json& from, JsonRules& rules);
  static void Write(const std::vector<UnifiedBlock>& blocks, Json& to, JsonRules& rules);
};

// The blocks in one mouth of a block, or below the head of a script, from top to bottom.
struct UnifiedBranch {
  std::vector<UnifiedBlock> Statements;
  FIELDS(Named("branch", Via<BlockListConverter>(Statements)))
};

// A block with all that stands in it. Its mouths come first in the body; the head of a script has one branch more, with
// what hangs below it.
struct UnifiedBlock {
  std::string Guid;
  std::optional<float> X, Y;  // of those that lie free
  std::string Type;
  std::optional<BlockArguments> Arguments{std::in_place};  // by the socket's name in lower case
  std::string Comment;
  bool Locked = false;
  std::vector<UnifiedBranch> Body;
  std::optional<std::string> VariableKey;  // of a block that shows a variable
  FIELDS(Named("guid", Guid), Named("x", UnlessNull(X)), Named("y", UnlessNull(Y)), Named("type", Type),
         Named("arguments", Via<ArgumentsConverter>(Arguments)), Named("comment", Comment), Named("locked", Locked),
         Named("body", Body), Named("variableKey", UnlessNull(VariableKey)))

  const SocketValue* Find(std::string_view socket) const [[clang::lifetimebound]];  // as it is written, in any case
};

struct UnifiedVariableTypes {
  static constexpr std::string_view Number = "number", Int = "int", Bool = "bool", String = "string";
};
struct UnifiedVariable {
  std::string Key, Type, Default;
  FIELDS(Named("key", Key), Named("type", Type), Named("default", Default))
};
struct UnifiedMessage {
  std::string Name;
  bool IsShared = false;
  FIELDS(Named("name", Name), Named("isShared", IsShared))
};

struct ReservedPageIds {
  static constexpr std::string_view SceneScope = "__scene__";  // holds the variables of the whole scene
  static bool IsReserved(std::string_view pageId) { return pageId == SceneScope; }
};

// A page of the block program, as it rests and travels.
struct UnifiedPageDocument {
  std::string SceneId, PageId, PageName;
  std::optional<std::string> GroupName;
  std::optional<bool> AutoStart;
  std::string User, UpdatedAt;
  int64_t Version = 0;  // counts what the backend saved
  int32_t Seq = 0;      // the last live edit that is in it
  std::vector<UnifiedVariable> Variables;
  std::vector<UnifiedMessage> Messages;
  std::vector<UnifiedBlock> Roots;
  FIELDS(Named("sceneId", SceneId), Named("pageId", PageId), Named("pageName", PageName), Named("groupName", GroupName),
         Named("autoStart", UnlessNull(AutoStart)), Named("user", User), Named("updatedAt", UpdatedAt),
         Named("version", Version), Named("seq", Seq), Named("variables", Variables), Named("messages", Messages),
         Named("roots", Via<BlockListConverter>(Roots)))

  // From any thread. What had to be left out is said in one line of the log.
  static Reading<UnifiedPageDocument> FromTree(const Json& tree);
  static Reading<UnifiedPageDocument> Read(std::string_view text);
  static std::string Now();  // as it stands in UpdatedAt
};

// All pages of a scene in one.
struct UnifiedProjectDocument {
  static constexpr int32_t CurrentSchemaVersion = 2;
  int32_t SchemaVersion = CurrentSchemaVersion;
  std::string SavedAt, AppVersion = "2.0.0";
  std::vector<UnifiedPageDocument> Pages;
  FIELDS(Named("schemaVersion", SchemaVersion), Named("savedAt", SavedAt), Named("appVersion", AppVersion),
         Named("pages", Pages))
};
