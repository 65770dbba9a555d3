#pragma once

#include "KXQualifier.h"

#include <optional>
#include <string>

#include <QHash>

struct Edits;

// The query of a smart folder: comparisons such as `kMDItemStarRating >= '3'`, with "&&", "||", "!" and
// brackets. In a text, a star stands for anything; a "c" after its quotes ignores letter case, a "d" accents.
// For one thread at a time.
class SearchQuery {
public:
    // None when the text makes no sense.
    static std::optional<SearchQuery> parse(const QString &query);

    // All that a query can ask of a file but its name, as bytes to be stored. Most pictures have none.
    static QByteArray factsOf(const Edits &edits, bool isMovie);
    bool matches(const std::string &name, const QByteArray &facts);

private:
    SearchQuery(KXQualifier qualifier, bool asksForName);

    KXQualifier m_qualifier;
    bool m_asksForName;
    QHash<QByteArray, bool> m_answers; // by facts, which many files share
};
