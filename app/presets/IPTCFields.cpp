#include "IPTCFields.h"

const std::vector<IPTCField> &iptcFields()
{
    using enum IPTCField::Kind;
    static const std::vector<IPTCField> fields{
        {"ObjectName", "Title"},
        {"Credit", "Credit"},
        {"Source", "Source"},
        {"CopyrightNotice", "Copyright"},
        {"Contact", "Contact"},
        {"Caption/Abstract", "Caption"},
        {"Writer/Editor", "Writer/Editor"},
        {"City", "City"},
        {"SubLocation", "Location"},
        {"Province/State", "State/Province"},
        {"Country/PrimaryLocationCode", "Country Code"},
        {"Country/PrimaryLocationName", "Country"},
        {"OriginalTransmissionReference", "Original Transmission Reference"},
        {"Headline", "Headline"},
        {"LanguageIdentifier", "Language Identifier"},
        {"SubjectReference", "Subject Reference"},
        {"Category", "Category"},
        {"Keywords", "Keywords"},
        {"Tags", "Color Tags"},
        {"SupplementalCategory", "Supplemental Category"},
        {"FixtureIdentifier", "Fixture Identifier"},
        {"ContentLocationCode", "Content Location Code"},
        {"ContentLocationName", "Content Location Name"},
        {"SpecialInstructions", "Instructions"},
        {"ReleaseDate", "Release Date", DateAndTime, "ReleaseTime"},
        {"ExpirationDate", "Expiration Date", DateAndTime, "ExpirationTime"},
        {"DateCreated", "Date Created", DateAndTime, "TimeCreated"},
        {"DigitalCreationDate", "Digital Creation Date", DateAndTime, "DigitalCreationTime"},
        {"ReferenceDate", "Reference Date", Date},
        {"EditStatus", "Edit Status"},
        {"EditorialUpdate", "Editorial Update"},
        {"Urgency", "Urgency"},
        {"ActionAdvised", "Action Advised"},
        {"ReferenceService", "Reference Service"},
        {"OriginatingProgram", "Originating Program"},
        {"ProgramVersion", "Program Version"},
        {"ObjectCycle", "Object Cycle"},
        {"ImageType", "Image Type"},
        {"ReferenceNumber", "Reference Number"},
        {"Byline", "Author"},
        {"BylineTitle", "Job Title"},
        {"Scene", "Scene"},
    };
    return fields;
}

QString IVMakeIPTCTag(const QString &key)
{
    return "IPTC/" + key;
}
