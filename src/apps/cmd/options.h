#pragma once

#include <span>
#include <string_view>
#include <variant>
#include <vector>

#include "signmodule/records/choices.h"
#include "signmodule/records/settingValues.h"

// The options of the program, as rows of tables. The program uses the rows to recognise and check the
// options, to change the settings of a run, and to write its help.
namespace quillmark::cmd {

using PdfDigSigSub::Choice;
using PdfDigSigSub::Text;

// The member of a setting that the option changes. A member that is a number gets the number of the chosen
// word. A member that is a text gets the option's value. Empty for an option that does something else.
using Target =
    std::variant<std::monostate, int PdfDigSigSub::WynSignInfo::*, int PdfDigSigSub::WynOutputInfo::*,
                 PdfDigSigSub::WynWString PdfDigSigSub::WynSignInfo::*>;

struct Option {
    std::string_view name;
    std::string_view syntax = {};  // what the help shows behind the name
    Text help[4] = {};  // lines of the help; for an option with choices, only those before the choices
    Target target = {};

    std::span<const Choice> choices = {};
    bool takesSeveral = false;  // several choices may be given; the help has a line for each choice
    // Whether a value that isn't among the choices is an error and not only a warning. This is true for
    // options that choose the kind of signature, protection, a time stamp or a check. Otherwise a misspelled
    // word could leave a document unprotected, for example. The only exception is the word "date" in
    // -sign-flag, which just causes a warning.
    bool isStrict = false;
    // Whether the program looks at all values when the option is given several times. Of any other option, it
    // takes the first value, and warns when the values differ. Rows with the same name must have the same
    // value here.
    bool repeats = false;
    // The operations that can do what the option asks for, each between blanks. Other operations refuse it,
    // unless its value is the choice "none". When empty, no operation refuses the option.
    std::string_view operations = {};
    // The operations that use the option, each between blanks. Other operations ignore it and warn, unless
    // its value is the choice "none". When empty, there is no such warning.
    std::string_view users = {};
};

// A part of a help screen.
struct Section {
    Text title = {};         // with its line ends
    std::size_t column = 0;  // where the colons stand
    bool wraps = false;      // a name that reaches beyond the column has its text on the next line
    std::span<const Option> options = {};
    bool isOverview = false;  // explains words of the screen, not options
};

struct Screen {
    std::string_view command;  // the end of the screen's first line, such as "-command [-options]"
    Section sections[6];       // unused ones have no options
};

namespace screens {
extern const Screen program, namedSettings, verifySettings, sign, basics, appearance, protection, checks,
    verify, client;
}

// The operations of -sign that can protect the document.
inline constexpr std::string_view writingOperations = " security field add addnew make makenew ";

// The rows of all options, in the order in which mistakes in the options are reported. An option that several
// screens show can have several rows.
std::vector<Option> allOptions();

}  // namespace quillmark::cmd
