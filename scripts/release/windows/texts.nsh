; What Windows itself does not say in the languages of the screens. Who has another one reads English.
!macro Text NAME EN FR DE ES IT PT NL
  LangString ${NAME} ${LANG_ENGLISH} "${EN}"
  LangString ${NAME} ${LANG_FRENCH} "${FR}"
  LangString ${NAME} ${LANG_GERMAN} "${DE}"
  LangString ${NAME} ${LANG_SPANISH} "${ES}"
  LangString ${NAME} ${LANG_ITALIAN} "${IT}"
  LangString ${NAME} ${LANG_PORTUGUESE} "${PT}"
  LangString ${NAME} ${LANG_DUTCH} "${NL}"
!macroend

!insertmacro Text CLOSE_FIRST \
  "Marwen is still open. Close its window, wait a moment, then try again." \
  "Marwen est encore ouvert. Fermez sa fenêtre, patientez un instant, puis réessayez." \
  "Marwen ist noch offen. Schließen Sie sein Fenster, warten Sie einen Augenblick und versuchen Sie es noch einmal." \
  "Marwen sigue abierto. Cierre su ventana, espere un momento y vuelva a intentarlo." \
  "Marwen è ancora aperto. Chiudere la sua finestra, attendere un momento e riprovare." \
  "O Marwen ainda está aberto. Feche a sua janela, aguarde um momento e tente de novo." \
  "Marwen is nog open. Sluit het venster, wacht even en probeer het opnieuw."

!insertmacro Text NEWER_THERE \
  "This computer already has a newer version of Marwen, which opens now." \
  "Cet ordinateur a déjà une version plus récente de Marwen, qui va s’ouvrir." \
  "Dieser Computer hat schon eine neuere Version von Marwen, die jetzt geöffnet wird." \
  "Este ordenador ya tiene una versión más reciente de Marwen, que se abrirá ahora." \
  "Questo computer ha già una versione più recente di Marwen, che ora si apre." \
  "Este computador já tem uma versão mais recente do Marwen, que vai abrir agora." \
  "Deze computer heeft al een nieuwere versie van Marwen, die nu opent."

!insertmacro Text TOO_OLD \
  "Marwen needs 64-bit Windows 10 or newer." \
  "Marwen demande Windows 10 en 64 bits, ou plus récent." \
  "Marwen braucht Windows 10 mit 64 Bit oder neuer." \
  "Marwen necesita Windows 10 de 64 bits o posterior." \
  "Marwen richiede Windows 10 a 64 bit o più recente." \
  "O Marwen precisa do Windows 10 de 64 bits ou mais recente." \
  "Marwen heeft 64-bits Windows 10 of nieuwer nodig."

!insertmacro Text DISK_FULL \
  "Marwen needs 300 MB on the disk, which is full. Free some space, then try again." \
  "Marwen a besoin de 300 Mo sur le disque, qui est plein. Libérez de la place, puis réessayez." \
  "Marwen braucht 300 MB auf der Festplatte, die voll ist. Schaffen Sie Platz und versuchen Sie es noch einmal." \
  "Marwen necesita 300 MB en el disco, que está lleno. Libere espacio y vuelva a intentarlo." \
  "Marwen richiede 300 MB sul disco, che è pieno. Liberare spazio e riprovare." \
  "O Marwen precisa de 300 MB no disco, que está cheio. Liberte espaço e tente de novo." \
  "Marwen heeft 300 MB nodig op de schijf, die vol is. Maak ruimte vrij en probeer het opnieuw."

!insertmacro Text KEPT \
  "Marwen will be removed. Your competitions and the modules that you have added stay on this computer." \
  "Marwen va être supprimé. Vos concours et les modules que vous avez ajoutés restent sur cet ordinateur." \
  "Marwen wird entfernt. Ihre Turniere und die Module, die Sie hinzugefügt haben, bleiben auf diesem Computer." \
  "Se va a quitar Marwen. Sus competiciones y los módulos que ha añadido se quedan en este ordenador." \
  "Marwen verrà rimosso. Le gare e i moduli aggiunti restano su questo computer." \
  "O Marwen vai ser removido. As suas competições e os módulos que acrescentou ficam neste computador." \
  "Marwen wordt verwijderd. Uw wedstrijden en de modules die u hebt toegevoegd, blijven op deze computer."

!insertmacro Text STOPPED \
  "Marwen has stopped. It said:" \
  "Marwen s’est arrêté. Voici ce qu’il a dit :" \
  "Marwen ist stehen geblieben. Es meldete:" \
  "Marwen se ha detenido. Esto es lo que ha dicho:" \
  "Marwen si è fermato. Ecco che cosa ha detto:" \
  "O Marwen parou. Foi isto que disse:" \
  "Marwen is gestopt. Dit was de melding:"
