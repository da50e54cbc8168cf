#pragma once
#include "service/agents/AgentTools.h"

// The protocol in which agents call tools (MCP over HTTP): each request is a JSON-RPC message and gets its answer in
// the reply. There are no sessions and no streams.
namespace Mcp {

// The address of a page that asks must be this machine's own: browsers send what any page tells them to.
bool IsFromHere(const HttpRequest& request);
HttpResponse Answer(AgentTools& tools, const HttpRequest& request, const AgentKey& key);

}  // namespace Mcp
