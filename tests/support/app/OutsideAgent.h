#pragma once
#include "app/backend/client/Online.h"
#include "app/links/agents/QueltMcpKeysPanel.h"
#include "app/links/agents/QueltMcpLink.h"
#include "engine/interface/graphics/Label.h"
#include "rooms/web/WebRequest.h"
#include "tests/support/app/Visitor.h"

// An AI agent that works for a visitor, with a key that was made in the panel:
//
//   OutsideAgent agent(mila);
//   agent.Use("spawn", {{"things", {{{"text", "Question 1"}, {"pos", {0, 1, 2}}}}}});
struct OutsideAgent {
  Visitor& person;
  std::string key;
  std::function<void()> meanwhile = [] {};  // done in each frame of a call

  explicit OutsideAgent(Visitor& person, const std::string& name = "Helper") : person(person) {
    using Quelt::Mcp::QueltMcpKeysPanel;
    QueltMcpKeysPanel::Open();
    person.Run(0.5);
    person.stage.TypeInto("QueltMcpKeys/Card/Body/Viewport/Content/New/Field", name);
    person.stage.Click("QueltMcpKeys/Card/Body/Viewport/Content/New/mcp.keys.create");
    Label* shown = QueltMcpKeysPanel::instance->body().Child("Secret")->AllBelow<Label>(true)[1];
    person.Until([&] { return !shown->text().empty(); }, 10);
    key = shown->text();
  }

  // The tool's answer; the person's program goes on meanwhile.
  Json Use(const std::string& tool, const Json& arguments = Json::object()) {
    const auto request = Make<WebRequest>("POST", Quelt::Mcp::QueltMcpLink::BaseUrl() + "/mcp");
    request->headers = {{"Authorization", "Bearer " + key}};
    request->SetJson(WriteJson({{"jsonrpc", "2.0"},
                                {"id", 1},
                                {"method", "tools/call"},
                                {"params", {{"name", tool}, {"arguments", arguments}}}}));
    const Task<> sent = request->Send(Online::Way());
    person.Until(
        [&] {
          meanwhile();
          return sent.Done();
        },
        30);
    const Json answer = ReadJson(request->body).OrDefault();
    const Json& content = PartOf(PartOf(answer, "result"), "content");
    return content.is_array() && !content.empty() ? ReadJson(TextOf(content[0], "text")).OrDefault() : answer;
  }
};
