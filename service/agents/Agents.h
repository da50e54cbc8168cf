#pragma once
#include "service/agents/AgentLines.h"
#include "service/agents/AgentTools.h"

// Everything under "/agents": where AI agents call their tools, and where people make and end the keys for it.
class Agents final {
 public:
  static constexpr std::string_view Base = "/agents";
  static constexpr size_t LargestRequest = 2 << 20;

  static void AddTables(Backend& backend);
  Agents(Backend& backend, AgentTools::Rooms rooms);
  void Serve(Server& server) { lines_.Serve(server); }
  ~Agents() { Close(); }
  void Close() {
    tools_.Close();
    lines_.Close();
  }

  static bool Owns(std::string_view path) {
    return path.starts_with(Base) && (path.size() == Base.size() || path[Base.size()] == '/');
  }
  HttpResponse Answer(const HttpRequest& request);
  Server::Admission Admit(const HttpRequest& head, size_t length);  // see Server

 private:
  AgentLines::Service Asked(AgentTools::Rooms rooms);
  HttpResponse AnswerAgent(const HttpRequest& request);
  Json AnswerPerson(const HttpRequest& request, const std::vector<std::string>& path);
  std::string ToolAddress(const HttpRequest& request) const;

  Backend& backend_;
  AgentLines lines_;
  AgentTools tools_;
};
