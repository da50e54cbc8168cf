#pragma once
#include <string>

class Backend;

// Hands a letter to the mail program of this machine, see Backend. Without one, letters lie in the folder "mail" beside
// the database. Throws a Refusal where that fails.
void SendLetter(const Backend& backend, const std::string& to, const std::string& subject, const std::string& text);
