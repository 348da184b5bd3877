// The system can start the script by itself, without any screen, and must then find the task.
import './shell/notificationTask';
