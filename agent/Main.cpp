// Calls the tools of AI agents from a terminal, at the address that outside agents use.
#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "agent/QuizCorner.h"
#include "base/data/Files.h"

namespace {

constexpr char Usage[] =
    "./run --agent               the tools that an AI agent has\n"
    "./run --agent TOOL [JSON]   calls one: ./run --agent models '{\"search\":\"chair\"}'\n"
    "./run --agent demo          builds a small quiz corner in the space of her own that mila has open\n"
    "QUELT_AGENT_KEY holds a key made under \"Settings\". Without one, a key is made for mila, and ends with the "
    "call.\n";

int Complain(const std::string& why) {
  std::fprintf(stderr, "%s\n", why.c_str());
  return 1;
}

void List(AgentClient& agent) {
  for (const Json& tool : agent.Tools()) {
    std::string words = TextOf(tool, "description");
    words.resize(std::min(words.size(), words.find(". ") + 1));
    std::printf("%-18s %s\n", TextOf(tool, "name").c_str(), words.c_str());
  }
}

}  // namespace

int main(int count, char** values) {
  std::vector<std::string> words(values + 1, values + count);
  if (words.size() > 2 || (!words.empty() && words[0].starts_with("-"))) return Complain(Usage);
  try {
    const char* key = std::getenv("QUELT_AGENT_KEY");
    AgentClient agent(Files::Data() + "/service", key ? key : "");
    if (words.empty()) {
      List(agent);
    } else if (words[0] == "demo") {
      QuizCorner(agent).Build();
    } else {
      const Reading<Json> arguments = ReadJson(words.size() > 1 ? words[1] : "{}");
      if (!arguments) return Complain("What stands after the tool is no JSON: " + arguments.why);
      std::printf("%s\n", WriteJson(agent.Use(words[0], *arguments), true).c_str());
    }
  } catch (const std::exception& failure) {
    return Complain(failure.what());
  }
  return 0;
}
