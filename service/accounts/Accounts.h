#pragma once
class Backend;

void AddAccounts(Backend& backend);
