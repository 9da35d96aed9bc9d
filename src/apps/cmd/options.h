#pragma once

#include <span>
#include <string_view>
#include <variant>
#include <vector>

#include "signmodule/records/choices.h"
#include "signmodule/records/settingValues.h"

// The options of the program: one row each, from which it knows its names, checks what is asked for, changes
// the settings of a run and writes its help.
namespace quillmark::cmd {

using PdfDigSigSub::Choice;
using PdfDigSigSub::Text;

// What the option changes, if that takes no more than a row: one of its choices, or its text.
using Target =
    std::variant<std::monostate, int PdfDigSigSub::WynSignInfo::*, int PdfDigSigSub::WynOutputInfo::*,
                 PdfDigSigSub::WynWString PdfDigSigSub::WynSignInfo::*>;

struct Option {
    std::string_view name;
    std::string_view syntax = {};  // behind the name, in the help
    Text help[4] = {};             // lines; with choices only what comes before them
    Target target = {};

    std::span<const Choice> choices = {};
    bool takesSeveral = false;  // of the choices, each on a line of its own in the help
    // Nothing else is taken: a kind of protection, a time stamp or a check that was meant must not be left
    // out.
    bool isStrict = false;
    bool repeats = false;  // no value is passed over; in each row of the name
    // The operations that can do what the option asks for, each between blanks; empty: nobody minds. The
    // value "none" asks for nothing.
    std::string_view operations = {};
    // The same, where others go on without it and only warn.
    std::string_view users = {};
};

// A part of a help screen.
struct Section {
    Text title = {};         // with its line ends
    std::size_t column = 0;  // of the colon
    bool wraps = false;      // what is longer than that has its text on the next line
    std::span<const Option> options = {};
    bool isOverview = false;  // explains words of the screen, no options
};

struct Screen {
    std::string_view command;  // as users type it, behind the program's name
    Section sections[6];       // those without options aren't there
};

namespace screens {
extern const Screen program, namedSettings, verifySettings, sign, basics, appearance, protection, checks,
    verify, client;
}

// The operations of -sign that write a document anew, and can protect it.
inline constexpr std::string_view writingOperations = " security field add addnew make makenew ";

// Each once a screen, in the order in which mistakes are told.
std::vector<Option> allOptions();

}  // namespace quillmark::cmd
