#pragma once
#include "app/blocks/language/BlockProgram.h"

class BlockCompiler;

// The inputs of a block that is being made, by the names of its sockets in any case. Those that hold a reporter, an
// operator or a variable are read anew each time that their value is asked for.
class BlockParameters {
 public:
  BlockParameters(BlockCompiler& compiler, const UnifiedBlock& block) : compiler_(compiler), block_(block) {}
  VariableParameter GetFloat(std::string_view name);
  IntParameter GetInt(std::string_view name);
  ConditionalParameter GetBool(std::string_view name);
  StringParameter GetString(std::string_view name);
  std::string GetDropdown(std::string_view name);
  bool Has(std::string_view name) const;           // else it reads as 0, false or nothing
  bool AsksOfPerson(std::string_view name) const;  // its value is another for each person: "I have the key"
  ExecutableContext* context() const;
  const UnifiedBlock& block() const { return block_; }

 private:
  BlockCompiler& compiler_;
  const UnifiedBlock& block_;
};

// Values as documents hold them: numbers may be texts, with a comma or a point.
namespace BlockValues {
const SocketValue* Find(const UnifiedBlock& block [[clang::lifetimebound]],
                        std::string_view socket);       // the older names of sockets too
float ToFloat(const Json& value, float otherwise = 0);  // otherwise: for texts that are none
int32_t ToInt(const Json& value);
bool ToBool(const Json& value);
std::string ToText(const Json& value);
}  // namespace BlockValues
