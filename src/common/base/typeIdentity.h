#pragma once

// The identity of a class below LxObjectBase, as the first line of its public part. `Base` is the class whose
// ids isA() also accepts, which is not always the one that it derives from.
#define TRELCOMMON_TYPE(Class, Base, id)              \
    static unsigned getStaticTypeID() {               \
        return id;                                    \
    }                                                 \
    unsigned getTypeID() const override {             \
        return id;                                    \
    }                                                 \
    bool isA(unsigned typeId) const override {        \
        return typeId == (id) || Base::isA(typeId);   \
    }                                                 \
    icu::UnicodeString getTypeName() const override { \
        return u"" #Class;                            \
    }
