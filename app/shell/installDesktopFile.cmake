# A desktop finds programs by their name in few places, and only the installation knows the prefix.
set(applications $ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/${applications})
if(NOT CMAKE_INSTALL_PREFIX STREQUAL /usr)
    set(file ${applications}/org.vosk.vosk.desktop)
    file(READ ${file} entry)
    # What a quoted command escapes, then what a value does.
    string(REGEX REPLACE "([\"`$\\])" "\\\\\\1" path "${CMAKE_INSTALL_PREFIX}/${program}")
    string(REPLACE "\\" "\\\\" path "${path}")
    string(REPLACE "%" "%%" command "\"${path}\"")
    # Some desktops look for the program before they read "%%" as "%".
    if(path MATCHES "%")
        set(command "env ${command}")
    endif()
    string(REPLACE "Exec=Vosk" "Exec=${command}" entry "${entry}")
    file(WRITE ${file} "${entry}")
endif()

# Desktops offer a program for its types once they stand in this index. A package leaves that to its own
# installation.
find_program(UPDATE_DESKTOP_DATABASE update-desktop-database)
if(UPDATE_DESKTOP_DATABASE AND "$ENV{DESTDIR}" STREQUAL "")
    execute_process(COMMAND ${UPDATE_DESKTOP_DATABASE} ${applications})
endif()
