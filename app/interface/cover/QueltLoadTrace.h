#pragma once
#include <string>
#include <string_view>

// Adds up how long loading takes, step by step, for a report in the log. Off until it is begun.
class QueltLoadTrace {
 public:
  class Span {  // as long as it lives
   public:
    explicit Span(std::string_view name);
    Span(const Span&) = delete;
    ~Span();

   private:
    std::string name_;
    double start_;
  };
  static void Begin();
  static bool Enabled();
  static void Add(std::string_view name, double milliseconds);
  static Span Step(std::string_view name) { return Span(name); }
  static void Report(std::string_view heading);
};
