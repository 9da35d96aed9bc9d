#pragma once

#include <functional>
#include <string>

class QWidget;

// Shows each window of the program once, filled in as a user would find it, in the user's present language.
void visitEveryWindow(const std::function<void(const std::string& name, QWidget& window)>& visit);
